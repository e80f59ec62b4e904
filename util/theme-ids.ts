/** A theme's id is also the class on a window's root element that selects its colours. */
export const themeIds = ['day-theme', 'night-theme', 'vantor-dark', 'vantor-light'] as const;

export type ThemeId = (typeof themeIds)[number];

export const isDarkTheme = (theme: ThemeId) => theme === 'night-theme' || theme === 'vantor-dark';
