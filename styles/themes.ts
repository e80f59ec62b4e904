/*
 * Holds the colours of the themes and gives them out in two ways: one by one to code, or together
 * as a style sheet. Both ways go through `getThemeColor`, which picks a value by the theme's
 * position in `themeIds`, so a script and the style sheet get the same colour. The order of that
 * imported list and the order of the four values must therefore change together.
 */
import { isDarkTheme, type ThemeId, themeIds } from 'util/theme-ids';

/**
 * The one table of colours: the theme variables of the style sheets and the controls' tokens both
 * come from it. Four values stand in the order of `themeIds`; a single one holds in every theme.
 */
const colors = {
  // Accent
  teal: ['#128079', '#80f5d2', '#caa368', '#8f6f3f'],
  primary: ['#128079', '#80f5d2', '#caa368', '#8f6f3f'],
  'teal-semi': ['#12807914', '#80f5d214', '#caa36814', '#8f6f3f14'],
  'teal-hover': ['#15928a', '#6df4cb', '#c59a59', '#9d7a45'],
  accent: ['#5e3bec', '#c57bff', '#caa368', '#8f6f3f'],
  blue: ['#2b5bd7', '#36ade0', '#36ade0', '#2b5bd7'],

  // Status
  warning: ['#b14334', '#f85640', '#f85640', '#b14334'],
  'warning-semi': '#b1433414',
  'warning-hover': ['#c14939', '#f7452c', '#f7452c', '#c14939'],
  'warning-bg': ['#b1433447', '#f8564047', '#f8564047', '#b1433447'],
  'warning-button-bg': ['#b143345c', '#f856405c', '#f856405c', '#b143345c'],
  info: ['#a96311', '#e3973e', '#caa368', '#a96311'],
  'info-semi': ['#a9631114', '#e3973e14', '#caa36814', '#a9631114'],
  red: ['#b14334', '#f85640', '#f85640', '#b14334'],
  'red-semi': ['#b1433414', '#f8564014', '#f8564014', '#b1433414'],

  // Icons and badges
  icon: ['#91979a', '#91979a', '#caa368', '#8f6f3f'],
  'icon-active': ['#128079', '#80f5d2', '#f3f3f3', '#000000'],
  'icon-semi': '#91979a26',
  'new-badge': ['#5e3bec26', '#c57bff26', '#caa368', '#8f6f3f'],
  'new-badge-text': ['#5e3bec', '#c57bff', '#f3f3f3', '#f3f3f3'],
  vantor: ['#8f6f3f', '#caa368', '#caa368', '#8f6f3f'],

  // Surfaces
  background: ['#f5f8fa', '#17242d', '#111111', '#f3f3f3'],
  'dark-background': ['#f5f8fa', '#09161d', '#000000', '#ffffff'],
  section: ['#e3e8eb', '#09161d', '#000000', '#ffffff'],
  'section-alt': ['#e3e8eb', '#2b383f', '#252525', '#c3c4c6'],
  'section-wrapper': '#050d12',
  titlebar: ['#2b383f', '#050d12', '#0d0d0d', '#252525'],

  // Text
  title: ['#09161d', '#ffffff', '#f3f3f3', '#000000'],
  paragraph: ['#2b383f', '#bdc2c4', '#d3d3d3', '#252525'],
  link: ['#4f5e65', '#bdc2c4', '#c3c4c6', '#969696'],
  'link-active': ['#09161d', '#ffffff', '#f3f3f3', '#000000'],
  midtone: ['#91979a', '#4f5e65', '#969696', '#767676'],
  white: '#ffffff',
  black: '#000000',

  // Controls
  button: ['#bdc2c4', '#4f5e65', '#767676', '#d3d3d3'],
  'button-hover': ['#a7aeb1', '#61737c', '#aaaaaa', '#bfbfbf'],
  'action-button-text': ['#ffffff', '#09161d', '#0d0d0d', '#f3f3f3'],
  border: ['#bdc2c4', '#2b383f', '#252525', '#c3c4c6'],
  'input-bg': ['#ffffff', 'transparent', 'transparent', '#f3f3f3'],
  'solid-input': ['#f5f8fa', '#2b383f', '#252525', '#d3d3d3'],
  'dropdown-bg': ['#ffffff', '#2b383f', '#252525', '#f3f3f3'],
  'dropdown-alt-bg': ['#f5f5f5', '#232d33', '#1b1b1b', '#e9e9e9'],
  'focus-border': ['#b2b8ba', '#586970', '#a0a0a0', '#b9babc'],
  checkbox: ['#050d12', '#ffffff', '#ffffff', '#050d12'],
  'slider-bg': ['#09161d', '#4f5e65', '#caa368', '#8f6f3f'],

  // Navigation
  'nav-active': ['#128079', '#80f5d2', '#caa368', '#8f6f3f'],
  'nav-icon-inactive': ['#2b383f', '#91979a', '#767676', '#252525'],
  'nav-divider': ['#09161d', '#09161d', '#0d0d0d', '#f3f3f3'],
  'logged-in': ['#5e3bec', '#be99ff', '#be99ff', '#5e3bec'],

  // Depth and overlays
  shadow: ['#37474f1f', '#01020229', '#01020229', '#37474f1f'],
  'modal-overlay': ['#0000004c', '#00000080', '#00000080', '#0000004c'],
  'tooltip-hover': ['#bdc2c4', '#4f5e65', '#252525', '#c3c4c6'],

  // Platform colours
  twitch: '#9146ff',
  'twitch-hover': '#9d5aff',
  facebook: '#1778f2',
  'facebook-transparent': '#1778f280',
  'facebook-hover': '#2a83f3',
  youtube: '#ff0000',
  'youtube-transparent': '#ff000080',
  'youtube-hover': '#ff1414',
  tiktok: ['#ffffff', '#000000', '#000000', '#ffffff'],
  'tiktok-btn': '#00f2ea',
  twitter: '#1da1f2',
  'twitter-hover': '#30a9f3',
  instagram: '#ffffff',
  trovo: '#19d06d',
  'trovo-hover': '#1be277',
  kick: '#54fc1f',
  'kick-hover': '#0a0a0a',
} satisfies Record<string, string | [string, string, string, string]>;

/**
 * Since `satisfies` checks the table without widening its keys, this is the exact union of them: a
 * misspelt name fails to compile, and so does a row with two or three values.
 */
export type ThemeColor = keyof typeof colors;

/**
 * For the third id in `themeIds`, `teal` gives index 2 and thus `#caa368`, while `white` gives
 * `#ffffff` whatever the theme. An id outside the list would have index -1 and give undefined for
 * a row of four.
 */
export function getThemeColor(theme: ThemeId, name: ThemeColor): string {
  const value: string | string[] = colors[name];
  return typeof value === 'string' ? value : value[themeIds.indexOf(theme)];
}

/** The variables of all themes. The day theme's stand on the document root, for what lies outside a themed element. */
export function getThemeSheet(): string {
  // Each key becomes a variable name as it stands, `teal-semi` for example `--teal-semi`, so
  // renaming a key also renames the variable that style sheets have to use.
  const names = Object.keys(colors) as ThemeColor[];
  const rules = themeIds.map(theme => {
    // `:root` and a class weigh the same in CSS, so on a root element that carries another theme's
    // class the later rule wins. Elements further down inherit the variables of their nearest
    // themed ancestor.
    const selector = theme === 'day-theme' ? ':root, .day-theme' : `.${theme}`;
    const variables = names.map(name => `  --${name}: ${getThemeColor(theme, name)};`);
    // Tells the browser which look to give to what it draws itself, such as scroll bars and form
    // controls.
    const scheme = `  color-scheme: ${isDarkTheme(theme) ? 'dark' : 'light'};`;
    return `${selector} {\n${[scheme, ...variables].join('\n')}\n}`;
  });
  return rules.join('\n');
}
