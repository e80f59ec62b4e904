import { openExternal } from 'shell/client/external';
import { orderWindow } from 'shell/client/window';
import { isBrowserKey } from 'util/browser-keys';
import { isDevelopment } from 'util/build-mode';

/** Developers keep the key of their tools. */
const isUnwanted = (event: KeyboardEvent) =>
  isBrowserKey(event) && !(isDevelopment() && event.key === 'F12');

const isTextForField = ({ target, dataTransfer }: DragEvent) =>
  !dataTransfer?.types.includes('Files') &&
  target instanceof Element &&
  target.closest('input, textarea, [contenteditable]') !== null;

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

/**
 * The next space or Enter, meant for a chat or a game, would press a button again that the mouse has
 * pressed, and a space would then scroll the list around it. Whoever came by keys stays there.
 */
export function releasePressedButtons() {
  let hasReleased = false;
  const release = () => {
    const plainButton = 'button:not([role], [role=dialog] *)';
    const button = document.activeElement?.closest<HTMLElement>(plainButton);
    button?.blur();
    hasReleased = !!button;
  };
  addEventListener('mouseup', release, true);
  addEventListener('keydown', event => {
    if (hasReleased && event.key === ' ' && event.target === document.body) event.preventDefault();
  });
}

/** A window of the studio is no browser. What its views do with these events stays theirs. */
export function dropBrowserHabits() {
  const prevent = (event: Event) => event.preventDefault();
  // What is dropped onto a window is never opened by the window itself.
  for (const type of ['dragover', 'dragenter', 'drop'] as const)
    document.addEventListener(type, event => isTextForField(event) || prevent(event));
  // Before any view can keep them from getting here.
  addEventListener('keydown', event => isUnwanted(event) && prevent(event), true);
  addEventListener('contextmenu', prevent, true);
  // The side buttons go back and forward. Hotkeys still hear them.
  addEventListener('mouseup', event => event.button > 2 && prevent(event), true);
  reloadOnKey();
  stayOnPage();
  // The mouse would no longer meet what the previews show.
  const zoom = { capture: true, passive: false };
  addEventListener('wheel', event => event.ctrlKey && prevent(event), zoom);
}
