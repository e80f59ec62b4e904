import cx from 'classnames';
import type { CSSProperties } from 'react';
import styles from './PlatformLogo.module.css';

const glyphs = {
  twitch: 'icon-twitch',
  youtube: 'icon-youtube',
  facebook: 'icon-facebook',
  tiktok: 'icon-tiktok',
  trovo: 'icon-trovo',
  dlive: 'icon-dlive',
  nimotv: 'icon-nimotv',
  twitter: 'icon-x-twitter',
  quillmarch: 'icon-quillmarch',
  instagram: 'icon-instagram',
  kick: 'icon-kick',
};

const namedSizes = { small: 14, medium: 40 };

export type LogoPlatform = keyof typeof glyphs;
export type LogoSize = keyof typeof namedSizes | number;

interface PlatformLogoProps {
  platform: LogoPlatform;
  /** Without one, that of the text around it. */
  size?: LogoSize;
  color?: string;
  /** In the colour of the text around it. */
  nocolor?: boolean;
  /** Shows this glyph of the icon font instead, in the colour of the text. */
  fontIcon?: string;
  className?: string;
}

/** The logo of a platform in its own colour, or in one that suits the theme. */
export default function PlatformLogo({ platform, size, color, ...props }: PlatformLogoProps) {
  const { nocolor, fontIcon, className } = props;
  const fontSize = typeof size === 'string' ? namedSizes[size] : size;
  const style: CSSProperties = { fontSize, color };
  const glyph = fontIcon ? `icon-${fontIcon}` : glyphs[platform];
  const tint = !fontIcon && !nocolor && styles[platform];
  return <i className={cx(glyph, styles.logo, tint, className)} style={style} aria-hidden />;
}
