/** Stands for OBS Studio: three circles that turn in a ring. */
export const ObsSvg = () => (
  <svg width="142" height="142" viewBox="0 0 142 142" aria-hidden="true">
    <g fill="none" stroke="#fff" strokeLinecap="round">
      <circle cx="71" cy="71" r="66" strokeWidth="8" />
      {[0, 120, 240].map(angle => (
        <path
          key={angle}
          d="M62 24a24 24 0 1 0 32 30"
          strokeWidth="11"
          transform={`rotate(${angle} 71 71)`}
        />
      ))}
    </g>
  </svg>
);
