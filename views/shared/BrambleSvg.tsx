import type { CSSProperties } from 'react';

interface BrambleSvgProps {
  className?: string;
  style?: CSSProperties;
}

/** The mascot. */
export function BrambleSvg({ className, style }: BrambleSvgProps) {
  const fill = style?.fill ?? '#fff';
  return (
    <svg
      className={className}
      style={style}
      width="144"
      height="128"
      viewBox="0 0 144 128"
      aria-hidden="true"
    >
      <path
        fill={fill}
        fillRule="evenodd"
        d="M56 28h60a28 28 0 0 1 28 28v44a28 28 0 0 1-28 28H56a28 28 0 0 1-28-28V56a28 28 0 0 1 28-28zm14 34a8 8 0 0 0-8 8v14a8 8 0 0 0 16 0V70a8 8 0 0 0-8-8zm32 0a8 8 0 0 0-8 8v14a8 8 0 0 0 16 0V70a8 8 0 0 0-8-8z"
      />
      <path
        fill={fill}
        d="M0 56A56 56 0 0 1 56 0a7 7 0 0 1 0 14 42 42 0 0 0-42 42 7 7 0 0 1-14 0z"
      />
    </svg>
  );
}
