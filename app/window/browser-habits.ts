import { isDevelopment } from 'util/build-mode';

/** With Ctrl these edit a text or change the size of everything. */
const usefulKeys = /^([acvxyz]|arrow\w+|home|end|insert|delete|backspace|enter|[-+=0])$/i;

/** They open tabs, print, search, go back or close, which a studio must not do by itself. */
function isBrowserKey({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  if (/^F\d+$/.test(key)) return !(isDevelopment() && ['F5', 'F12'].includes(key));
  return altKey || metaKey || (ctrlKey && !usefulKeys.test(key));
}

/** The browser's own menu helps with texts alone. */
function hasText(target: EventTarget | null): boolean {
  const field = 'input, textarea, [contenteditable]';
  return (target instanceof Element && target.closest(field) !== null) || !!String(getSelection());
}

/** A window of the studio is no browser. What its views do with these events stays theirs. */
export function dropBrowserHabits() {
  const prevent = (event: Event) => event.preventDefault();
  // What is dropped onto a window is never opened by the window itself.
  for (const type of ['dragover', 'dragenter', 'drop']) document.addEventListener(type, prevent);
  // Before any view can keep them from getting here.
  addEventListener('keydown', event => isBrowserKey(event) && prevent(event), true);
  addEventListener('contextmenu', event => hasText(event.target) || prevent(event), true);
}
