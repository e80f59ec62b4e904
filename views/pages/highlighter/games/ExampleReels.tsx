import type { ComponentType, CSSProperties } from 'react';
import type { GameConfig } from 'services/highlighter/games';
import styles from './ExampleReels.module.css';
import { GameMedia } from './GameMedia';

export const YouTubeLogo = () => <i className={`icon-youtube ${styles.youtube}`} />;
export const DiscordLogo = () => <i className={`icon-discord ${styles.discord}`} />;
export const TikTokLogo = () => <i className={`icon-tiktok ${styles.tiktok}`} />;
export const InstagramLogo = () => <i className={`icon-instagram ${styles.instagram}`} />;

type Badge = [Logo: ComponentType, top: number, left: number];

/** `long` is the long side of both reels; `tops` are those of the wide and of the upright one. */
const layouts = {
  large: {
    long: 240,
    tops: [60, 98],
    badges: [
      [YouTubeLogo, 42, 160],
      [DiscordLogo, 182, 32],
      [TikTokLogo, 243, 290],
      [InstagramLogo, 283, 153],
    ] as Badge[],
  },
  small: {
    long: 160,
    tops: [101, 75],
    badges: [
      [YouTubeLogo, 84, 120],
      [DiscordLogo, 181, 32],
      [TikTokLogo, 85, 250],
      [InstagramLogo, 177, 153],
    ] as Badge[],
  },
};

export function hasExampleReels({ importModalConfig: look }: GameConfig) {
  return Boolean(look?.horizontalExampleVideo && look.verticalExampleVideo);
}

/** The colours of a game for the style sheets, as `--game-accent` and `--game-background`. */
export const getGameColors = (game?: GameConfig) =>
  ({
    '--game-accent': game?.importModalConfig?.accentColor,
    '--game-background': game?.importModalConfig?.backgroundColor,
  }) as CSSProperties;

/** Two reels of a game among the badges of the places where they could be shown. */
export function ExampleReels({ game, size }: { game: GameConfig; size: keyof typeof layouts }) {
  if (!hasExampleReels(game)) return null;
  const { horizontalExampleVideo, verticalExampleVideo } = game.importModalConfig!;
  const { long, tops, badges } = layouts[size];
  const short = (long * 9) / 16;
  const reels = [
    { src: horizontalExampleVideo!, place: { top: tops[0], width: long, height: short } },
    { src: verticalExampleVideo!, place: { top: tops[1], left: 170, width: short, height: long } },
  ];
  return (
    <div className={styles.reels} aria-hidden>
      {reels.map(({ src, place }) => (
        <div key={src} className={styles.reel} style={place}>
          <GameMedia isVideo src={src} label={game.label} />
        </div>
      ))}
      {badges.map(([Logo, top, left]) => (
        <span key={top} className={styles.badge} style={{ top, left }}>
          <Logo />
        </span>
      ))}
    </div>
  );
}

/** A glow in the game's colour. Its owner places it. */
export const Glow = ({ className }: { className: string }) => (
  <div className={`${styles.glow} ${className}`} />
);
