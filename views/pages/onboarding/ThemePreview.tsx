import type { MouseEvent } from 'react';

interface ThemePreviewProps {
  src: string;
  className?: string;
  /** With it, the preview is a button of that `label`. */
  focusPreview?(): void;
  label?: string;
  isActive?: boolean;
}

/** A picture of a theme, or a film without sound or end. */
export function ThemePreview({ src, className, focusPreview, label, isActive }: ThemePreviewProps) {
  const media = src.endsWith('.mp4') ? (
    <video src={src} autoPlay muted loop />
  ) : (
    <img src={src} alt="" />
  );
  if (!focusPreview) return <div className={className}>{media}</div>;
  const focus = (event: MouseEvent) => {
    event.stopPropagation();
    focusPreview();
  };
  return (
    <button
      type="button"
      className={className}
      aria-label={label}
      aria-pressed={isActive}
      onClick={focus}
    >
      {media}
    </button>
  );
}
