import type { CSSProperties } from 'react';

interface SvgContainerProps {
  /** The text of an SVG file. */
  src: string;
  className?: string;
  style?: CSSProperties;
}

/** A picture in the page itself, so that it takes the theme's colours. */
export function SvgContainer({ src, className, style }: SvgContainerProps) {
  const file = new DOMParser().parseFromString(src, 'image/svg+xml').documentElement;
  const attributes = Object.fromEntries(
    [...file.attributes]
      .filter(({ name }) => name !== 'style' && name !== 'class')
      .map(({ name, value }) => [name, value]),
  );
  return (
    <svg
      {...attributes}
      className={className}
      style={style}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the files ship with the program
      dangerouslySetInnerHTML={{ __html: file.innerHTML }}
    />
  );
}
