/** Red, green and blue up to 255, opacity up to 1. */
interface Rgba {
  r: number;
  g: number;
  b: number;
  a: number;
}

export type Color = string | Rgba;

const toHex = (bytes: number[]) =>
  `#${bytes.map(byte => Math.round(byte).toString(16).padStart(2, '0')).join('')}`;

export const colorToHex = (color: Color) =>
  typeof color === 'string' ? color : toHex([color.r, color.g, color.b, 255 * color.a]);

/** Null unless the text is a whole colour: eight digits with opacity, three or six without. */
export function parseColor(text: string, hasAlpha: boolean): Color | null {
  if (!hasAlpha) return /^#([\da-f]{3}){1,2}$/i.test(text) ? text.toLowerCase() : null;
  if (!/^#[\da-f]{8}$/i.test(text)) return null;
  const [r, g, b, a] = text.match(/\w\w/g)!.map(pair => Number.parseInt(pair, 16));
  return { r, g, b, a: a / 255 };
}

/** The browser answers "#rrggbb", or "rgba(r, g, b, 0)" with an opacity that means nothing. */
export function parseScreenColor(answer: string, hasAlpha: boolean): Color | null {
  const bytes = answer.startsWith('rgb') && answer.match(/\d+/g)?.slice(0, 3).map(Number);
  const hex = bytes ? toHex(bytes) : answer;
  return parseColor(hasAlpha ? `${hex}ff` : hex, hasAlpha);
}
