import { openExternal } from 'shell/client/external';
import { orderWindow } from 'shell/client/window';
import { isDevelopment } from 'util/build-mode';

type KeyStroke = Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'shiftKey' | 'key' | 'code'>;

/** With Ctrl these edit a text. */
const editingKeys = /^([acvxyz]|Arrow\w+|Home|End|Insert|Delete|Backspace|Enter)$/i;
const editingKeysWithShift = /^([vz]|Arrow\w+|Home|End)$/i;

/** Browsers open tabs with them, print, search, zoom, go back or close: a studio must not do so by itself. */
export function isBrowserKey({ ctrlKey, altKey, shiftKey, key, code }: KeyStroke): boolean {
  if (/^F\d+$/.test(key)) return !(isDevelopment() && key === 'F12');
  // Both together write characters on some keyboards.
  if (ctrlKey === altKey) return false;
  if (altKey) return true;
  // Where letters aren't Latin, their places count.
  const name = /[a-z]/i.test(key) ? key : code.replace('Key', '');
  return !(shiftKey ? editingKeysWithShift : editingKeys).test(name);
}

/** The browser's own way to load a page again would count as closing the window. */
function reloadOnKey() {
  addEventListener('keyup', ({ key }) => {
    if (key === 'F5' && isDevelopment()) orderWindow('reload');
  });
}

/** No link and no script leads a window away from the studio: other addresses are the user's browser's. */
function stayOnPage() {
  navigation.addEventListener('navigate', event => {
    const { navigationType, destination } = event;
    if (navigationType !== 'reload' && !destination.sameDocument) event.preventDefault();
  });
  const openLink = (event: Event) => {
    const link =
      event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
    if (!link || event.defaultPrevented || link.origin === location.origin) return;
    event.preventDefault();
    openExternal(link.href);
  };
  for (const type of ['click', 'auxclick']) document.addEventListener(type, openLink);
}

/** A window of the studio is no browser. What its views do with these events stays theirs. */
export function dropBrowserHabits() {
  const prevent = (event: Event) => event.preventDefault();
  // What is dropped onto a window is never opened by the window itself.
  for (const type of ['dragover', 'dragenter', 'drop']) document.addEventListener(type, prevent);
  // Before any view can keep them from getting here.
  addEventListener('keydown', event => isBrowserKey(event) && prevent(event), true);
  addEventListener('contextmenu', prevent, true);
  reloadOnKey();
  stayOnPage();
  // The mouse would no longer meet what the previews show.
  const zoom = { capture: true, passive: false };
  addEventListener('wheel', event => event.ctrlKey && prevent(event), zoom);
}
