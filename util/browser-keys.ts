export interface KeyStroke {
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  key: string;
  code: string;
}

/**
 * Browsers open tabs with them, print, search, zoom, go back or close: a studio must not do so by
 * itself. The text of this function also runs in outside pages, so it uses nothing around it.
 */
export function isBrowserKey({ ctrlKey, altKey, shiftKey, key, code }: KeyStroke): boolean {
  // Keyboards have keys of their own for going back, loading again and more.
  if (/^(F\d+|Browser\w+)$/.test(key)) return true;
  // Opens the browser's task manager.
  if (shiftKey && key === 'Escape') return true;
  // Both together write characters on some keyboards.
  if (ctrlKey === altKey) return false;
  if (altKey) return true;
  const editingKeys = shiftKey
    ? /^([vz]|Arrow\w+|Home|End)$/i
    : /^([acvxyz]|Arrow\w+|Home|End|Insert|Delete|Backspace|Enter)$/i;
  // Where letters aren't Latin, their places count.
  return !editingKeys.test(/[a-z]/i.test(key) ? key : code.replace('Key', ''));
}
