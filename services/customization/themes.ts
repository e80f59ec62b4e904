import type { ThemeId } from 'util/theme-ids';

export interface Color {
  r: number;
  g: number;
  b: number;
}

const color = (r: number, g: number, b: number): Color => ({ r, g, b });

// For what is drawn without style sheets. These are tables of their own, not the theme variables.

/** Background of the windows laid over a game. */
export const THEME_BACKGROUNDS: Record<ThemeId, Color> = {
  'night-theme': color(23, 36, 45),
  'day-theme': color(245, 248, 250),
  'vantor-dark': color(17, 17, 17),
  'vantor-light': color(243, 243, 243),
};

/** As the options of windows take it. What is stored can be of another version. */
export function getWindowBackground(theme: unknown) {
  const { r, g, b } = THEME_BACKGROUNDS[theme as ThemeId] ?? THEME_BACKGROUNDS['night-theme'];
  return `#${Buffer.from([r, g, b]).toString('hex').toUpperCase()}`;
}

/** Background of the volume meters. */
export const SECTION_BACKGROUNDS: Record<ThemeId, Color> = {
  'night-theme': color(11, 22, 29),
  'day-theme': color(227, 232, 235),
  'vantor-dark': color(0, 0, 0),
  'vantor-light': color(255, 255, 255),
};

/** Around the picture of a preview. */
export const DISPLAY_BACKGROUNDS: Record<ThemeId, Color> = {
  'night-theme': color(11, 22, 29),
  'day-theme': color(227, 232, 235),
  'vantor-dark': color(37, 37, 37),
  'vantor-light': color(255, 255, 255),
};
