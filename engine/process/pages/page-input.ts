import type { SourceAction } from 'engine/protocol';
import type { BrowserPage } from 'util/browser-pipe';

const buttons = ['left', 'middle', 'right'] as const;
const names: Record<number, string> = {
  8: 'Backspace',
  9: 'Tab',
  13: 'Enter',
  27: 'Escape',
  33: 'PageUp',
  34: 'PageDown',
  35: 'End',
  36: 'Home',
  37: 'ArrowLeft',
  38: 'ArrowUp',
  39: 'ArrowRight',
  40: 'ArrowDown',
  46: 'Delete',
};

/** The browser has other bits for the same keys. */
const keysHeld = (modifiers: number) =>
  (modifiers & 2 ? 8 : 0) | (modifiers & 4 ? 2 : 0) | (modifiers & 8 ? 1 : 0);

const buttonsHeld = (modifiers: number) =>
  (modifiers & 16 ? 1 : 0) | (modifiers & 32 ? 4 : 0) | (modifiers & 64 ? 2 : 0);

/** Hands mouse and keys on to a page. */
export async function sendInput(page: BrowserPage, action: SourceAction) {
  switch (action.action) {
    case 'mouse-move':
    case 'mouse-click':
    case 'mouse-wheel': {
      const { x, y, modifiers } = action;
      const event = { x, y, modifiers: keysHeld(modifiers), buttons: buttonsHeld(modifiers) };
      if (action.action === 'mouse-move') {
        await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...event });
      } else if (action.action === 'mouse-wheel') {
        const wheel = { deltaX: action.dx, deltaY: -action.dy };
        await page.send('Input.dispatchMouseEvent', { type: 'mouseWheel', ...event, ...wheel });
      } else {
        await page.send('Input.dispatchMouseEvent', {
          type: action.up ? 'mouseReleased' : 'mousePressed',
          ...event,
          button: buttons[action.button] ?? 'left',
          clickCount: action.count,
        });
      }
      break;
    }
    case 'key': {
      const { text, vkey, up, modifiers } = action;
      await page.send('Input.dispatchKeyEvent', {
        type: up ? 'keyUp' : text ? 'keyDown' : 'rawKeyDown',
        modifiers: keysHeld(modifiers),
        windowsVirtualKeyCode: vkey,
        key: names[vkey] ?? text,
        ...(text && !up && { text, unmodifiedText: text }),
      });
      break;
    }
  }
}
