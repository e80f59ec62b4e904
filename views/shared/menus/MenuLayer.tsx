import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Point } from 'util/item-geometry';
import { popUpCopyPasteMenu } from './copy-paste-menu';
import styles from './Menu.module.css';
import { MenuPanel } from './MenuPanel';
import { type MenuEntry, menuPopups } from './menu';

interface OpenMenu {
  key: number;
  entries: MenuEntry[];
  position: Point;
  isByKeys: boolean;
  /** Gets the focus back. */
  opener: Element | null;
}

/** Opens the menus of this window, and one for copy and paste where a right click opens no other. */
function watchMenus(open: (menu: OpenMenu) => void): () => void {
  /** Null while the user is at the keys. */
  let pointer: Point | null = null;
  let count = 0;
  const subscription = menuPopups.subscribe(({ entries, position }) => {
    const opener = document.activeElement;
    const { left = 0, bottom = 0 } = opener?.getBoundingClientRect() ?? {};
    position ??= pointer ?? { x: left, y: bottom };
    if (entries.length > 0) open({ key: ++count, entries, position, isByKeys: !pointer, opener });
  });

  const listening = new AbortController();
  const { signal } = listening;
  const first = { signal, capture: true };
  let countBeforeClick = 0;
  const notePointer = ({ clientX, clientY }: PointerEvent) => {
    pointer = { x: clientX, y: clientY };
    countBeforeClick = count;
  };
  const noteKey = () => {
    pointer = null;
    countBeforeClick = count;
  };
  const offerCopyAndPaste = () => count === countBeforeClick && popUpCopyPasteMenu();
  addEventListener('pointerdown', notePointer, first);
  addEventListener('keydown', noteKey, first);
  addEventListener('contextmenu', offerCopyAndPaste, { signal });
  return () => {
    subscription.unsubscribe();
    listening.abort();
  };
}

/** Draws the context menu of this window. */
export function MenuLayer() {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  useEffect(
    () => watchMenus(next => setMenu(last => ({ ...next, opener: last?.opener ?? next.opener }))),
    [],
  );

  const close = () => {
    flushSync(() => setMenu(null));
    if (menu?.opener instanceof HTMLElement) menu.opener.focus({ preventScroll: true });
  };
  useEffect(() => {
    if (!menu) return;
    const listening = new AbortController();
    for (const type of ['blur', 'resize']) addEventListener(type, close, listening);
    return () => listening.abort();
  });

  if (!menu) return null;
  return (
    // Covers the window, so that a click beside the menu only closes it.
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same
    <div
      className={styles.layer}
      // An open dialog would take the focus back when it hears of it.
      onFocus={event => event.stopPropagation()}
      onBlur={({ target, relatedTarget, currentTarget }) => {
        // A dialog asks for it once more when it has finished appearing.
        if (relatedTarget && !currentTarget.contains(relatedTarget)) target.focus();
      }}
      onMouseDown={event => {
        // What is selected in the page stays so.
        event.preventDefault();
        if (event.target === event.currentTarget) close();
      }}
      onContextMenu={event => event.stopPropagation()}
    >
      <MenuPanel
        key={menu.key}
        entries={menu.entries}
        beside={{ ...menu.position, width: 0 }}
        focus={menu.isByKeys ? 'first entry' : 'panel'}
        onBack={close}
        onClose={close}
      />
    </div>
  );
}
