import { isDeepEqual } from 'util/deep-equal';
import { getIpc } from './ipc';

/** A file, or an image of the system with a shift of its hue, saturation and lightness. */
export type TouchBarIcon = { path: string } | { name: string; shift?: [number, number, number] };

/** What of an item can change while it shows. */
export interface TouchBarLook {
  label?: string;
  icon?: TouchBarIcon;
  backgroundColor?: string;
  /** Of a slider. */
  value?: number;
}

export interface TouchBarItem extends TouchBarLook {
  id: string;
  type: 'button' | 'label' | 'slider' | 'spacer' | 'popover';
  /** Of a slider. */
  range?: [min: number, max: number];
  /** What a popover opens. */
  items?: TouchBarItem[];
}

/** The worker's handle on the Touch Bars of the windows. An item can stand in several. */
export class TouchBar {
  private items = new Map<string, TouchBarItem>();
  private handlers = new Map<string, (value: number) => void>();

  constructor() {
    getIpc().on('touch-bar-input', (id: string, value: number) => {
      const item = this.items.get(id);
      // The user's finger has moved it already.
      if (item?.type === 'slider') item.value = value;
      this.handlers.get(id)?.(value);
    });
  }

  /** `onInput` hears a button's presses, or a slider's values. */
  createItem(fields: Omit<TouchBarItem, 'id'>, onInput?: (value: number) => void): TouchBarItem {
    const item = { ...fields, id: String(this.items.size) };
    this.items.set(item.id, item);
    if (onInput) this.handlers.set(item.id, onInput);
    return item;
  }

  /** Sends nothing when the item looks so already. */
  change(item: TouchBarItem, look: TouchBarLook) {
    if (isDeepEqual(item, { ...item, ...look })) return;
    Object.assign(item, look);
    getIpc().send('touch-bar-change', item.id, look);
  }

  show(windowId: string, items: TouchBarItem[]) {
    getIpc().send('touch-bar-set', windowId, items);
  }
}
