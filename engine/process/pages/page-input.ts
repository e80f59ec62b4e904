import type { SourceAction } from 'engine/protocol';
import type { BrowserPage } from 'util/browser-pipe';

/** By the engine's numbers; the browser has other bits for them. */
const buttons = [
  { name: 'left', bit: 1 },
  { name: 'middle', bit: 4 },
  { name: 'right', bit: 2 },
] as const;

type Button = (typeof buttons)[number];

const keysHeld = (modifiers: number) =>
  (modifiers & 2 ? 8 : 0) | (modifiers & 4 ? 2 : 0) | (modifiers & 8 ? 1 : 0);

/** Hands mouse and keys on to a page. */
export class PageInput {
  /** Moves don't say which buttons are down, and without them nothing can be dragged. */
  private readonly held = new Set<Button>();

  constructor(private readonly page: BrowserPage) {}

  async send(action: SourceAction) {
    const { page, held } = this;
    switch (action.action) {
      case 'mouse-move': {
        const [button] = held;
        const event = { ...this.mouseAt(action), button: button?.name ?? 'none' } as const;
        return await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...event });
      }
      case 'mouse-wheel': {
        const event = { ...this.mouseAt(action), deltaX: action.dx, deltaY: -action.dy };
        return await page.send('Input.dispatchMouseEvent', { type: 'mouseWheel', ...event });
      }
      case 'mouse-click': {
        const button = buttons[action.button] ?? buttons[0];
        if (action.up) held.delete(button);
        else held.add(button);
        return await page.send('Input.dispatchMouseEvent', {
          type: action.up ? 'mouseReleased' : 'mousePressed',
          ...this.mouseAt(action),
          button: button.name,
          clickCount: action.count,
        });
      }
      case 'key': {
        const { text, vkey, up, modifiers } = action;
        // Longer texts are names of keys, such as "Backspace".
        const isTyped = !up && [...text].length === 1;
        return await page.send('Input.dispatchKeyEvent', {
          type: up ? 'keyUp' : isTyped ? 'keyDown' : 'rawKeyDown',
          modifiers: keysHeld(modifiers),
          windowsVirtualKeyCode: vkey,
          key: text === '\r' ? 'Enter' : text,
          ...(isTyped && { text, unmodifiedText: text }),
        });
      }
    }
  }

  private mouseAt({ x, y, modifiers }: { x: number; y: number; modifiers: number }) {
    const buttons = [...this.held].reduce((bits, button) => bits | button.bit, 0);
    return { x, y, modifiers: keysHeld(modifiers), buttons };
  }
}
