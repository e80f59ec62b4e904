import type { TouchBarItem, TouchBarLook } from './client/touch-bar';

const flatten = (items: TouchBarItem[]): TouchBarItem[] =>
  items.flatMap(item => [item, ...flatten(item.items ?? [])]);

/**
 * The Touch Bar of each window, as data. Nothing here draws one: that is for a layer on macOS, which
 * would `read` the bars and call `touch`.
 */
export class TouchBars {
  private bars = new Map<string, TouchBarItem[]>();

  constructor(private readonly onInput: (id: string, value?: number) => void) {}

  set(windowId: string, items: TouchBarItem[]) {
    this.bars.set(windowId, items);
  }

  change(id: string, look: TouchBarLook) {
    for (const item of this.find(id)) Object.assign(item, look);
  }

  read(windowId: string): readonly TouchBarItem[] {
    return this.bars.get(windowId) ?? [];
  }

  /** The user presses a button, or moves a slider to a value. What no bar shows can't be touched. */
  touch(id: string, value?: number) {
    if (this.find(id).length === 0) return;
    if (value !== undefined) this.change(id, { value });
    this.onInput(id, value);
  }

  private find(id: string) {
    return flatten([...this.bars.values()].flat()).filter(item => item.id === id);
  }
}
