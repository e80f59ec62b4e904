import type { BrowserPage } from 'util/browser-pipe';

/** What shows where a document has no background of its own. Without a color it is the browser's. */
export function setBackground(page: BrowserPage, text: string | undefined) {
  const color = text ? colorOf(text) : undefined;
  page.send('Emulation.setDefaultBackgroundColorOverride', { color }).catch(() => {});
}

/** Of a color written as #RRGGBB. */
function colorOf(text: string) {
  const value = Number.parseInt(text.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255, a: 1 };
}
