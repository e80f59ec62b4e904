const drawSymbol =
  (path: string) =>
  ({ size = 24 }: { size?: number }) => (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" aria-hidden>
      <path d={path} stroke="currentColor" strokeWidth={2} strokeLinejoin="round" />
    </svg>
  );

export const PlayButton = drawSymbol('M6 3l15 9-15 9z');
export const PauseButton = drawSymbol('M6 4h3v16H6zM15 4h3v16h-3z');
