import { isDevelopment } from 'util/build-mode';

type KeyStroke = Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'shiftKey' | 'key' | 'code'>;

/** With Ctrl these edit a text. */
const editingKeys = /^([acvxyz]|Arrow\w+|Home|End|Insert|Delete|Backspace|Enter)$/i;
const editingKeysWithShift = /^([vz]|Arrow\w+|Home|End)$/i;

/** Browsers open tabs with them, print, search, zoom, go back or close: a studio must not do so by itself. */
export function isBrowserKey({ ctrlKey, altKey, shiftKey, key, code }: KeyStroke): boolean {
  if (/^F\d+$/.test(key)) return !(isDevelopment() && ['F5', 'F12'].includes(key));
  // Both together write characters on some keyboards.
  if (ctrlKey === altKey) return false;
  if (altKey) return true;
  // Where letters aren't Latin, their places count.
  const name = /[a-z]/i.test(key) ? key : code.replace('Key', '');
  return !(shiftKey ? editingKeysWithShift : editingKeys).test(name);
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
  // The mouse would no longer meet what the previews show.
  const zoom = { capture: true, passive: false };
  addEventListener('wheel', event => event.ctrlKey && prevent(event), zoom);
}
