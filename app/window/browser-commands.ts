type KeyStroke = Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'key' | 'code'>;

/** With Ctrl they edit a text: undo, redo, cut, copy, paste, select everything. */
const editingLetter = /^[zyxcva]$/i;

/** Whether a browser takes the key for itself: to print the page, to search in it, to go back. */
export function isBrowserCommand({ ctrlKey, altKey, key, code }: KeyStroke): boolean {
  // F12 is for who looks into the program.
  if (/^F\d+$/.test(key)) return key !== 'F12';
  // Both together write characters on some keyboards.
  if (ctrlKey === altKey) return false;
  if (altKey) return ['ArrowLeft', 'ArrowRight', 'Home'].includes(key);
  if (key.length > 1) return false;
  // Where letters aren't Latin, their places count.
  const letter = /[a-z]/i.test(key) ? key : code.replace('Key', '');
  return !editingLetter.test(letter);
}

const texts = 'input, textarea, [contenteditable], .selectable';

/** The windows are no browser's: they have neither its keys, nor its zoom, nor its menu but for texts. */
export function blockBrowserCommands() {
  const blockKey = (event: KeyboardEvent) => {
    if (isBrowserCommand(event)) event.preventDefault();
  };
  const blockMenu = (event: MouseEvent) => {
    if (!(event.target as Element).closest(texts)) event.preventDefault();
  };
  const blockZoom = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  // Ahead of the views, which keep some events to themselves.
  document.addEventListener('keydown', blockKey, { capture: true });
  document.addEventListener('contextmenu', blockMenu, { capture: true });
  document.addEventListener('wheel', blockZoom, { capture: true, passive: false });
}
