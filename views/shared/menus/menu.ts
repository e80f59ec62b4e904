import { Subject } from 'rxjs';
import type { Point } from 'util/item-geometry';

export interface MenuEntry {
  label?: string;
  click?(): void;
  /** True when left out. */
  enabled?: boolean;
  /** Such as "CommandOrControl+C". It is only shown, and binds nothing. */
  accelerator?: string;
  type?: 'separator' | 'checkbox';
  checked?: boolean;
  /** The `menu` of another `Menu`. */
  submenu?: MenuEntry[];
}

interface MenuPopup {
  entries: MenuEntry[];
  position?: Point;
}

/** For the layer that draws this window's menus. */
export const menuPopups = new Subject<MenuPopup>();

/** A context menu. It is drawn in the page that pops it up. */
export class Menu {
  /** What a parent places as an entry's `submenu`. */
  readonly menu: MenuEntry[] = [];

  append(entry: MenuEntry) {
    this.menu.push(entry);
  }

  /** At a place of the page; else at the pointer, or at the focus if the user is at the keys. */
  popup(position?: Point) {
    menuPopups.next({ entries: this.menu, position });
  }
}
