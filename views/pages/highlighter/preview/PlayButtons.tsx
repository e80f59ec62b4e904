const drawSymbol =
  (path: string) =>
  ({ size = 24 }: { size?: number }) => (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" aria-hidden>
      <path d={path} />
    </svg>
  );

export const PlayButton = drawSymbol('M5 2l17 10L5 22z');
export const PauseButton = drawSymbol('M5 3h5v18H5zM14 3h5v18h-5z');
