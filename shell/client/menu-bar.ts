import { getIpc } from './ipc';

export interface MenuBarEntry {
  id?: string;
  label?: string;
  /** One of the system's own entries or menus, such as "quit", with its own label and behaviour. */
  role?: string;
  type?: 'separator';
  accelerator?: string;
  enabled?: boolean;
  submenu?: MenuBarEntry[];
  click?(): void;
}

/**
 * The worker's side of the menu bar of macOS. Our shell runs on X11 alone, and has no part that answers
 * these messages.
 */
export class MenuBar {
  private readonly clicks: (() => void)[] = [];

  constructor(menus: MenuBarEntry[]) {
    getIpc().on('menu-bar-click', (clickId: number) => this.clicks[clickId]?.());
    getIpc().send('menu-bar-set', this.describe(menus));
  }

  setEnabled(ids: string[], enabled: boolean) {
    getIpc().send('menu-bar-enable', ids, enabled);
  }

  /** Has whatever holds the keyboard's focus carry out a standard action, such as "copy:". */
  sendToFirstResponder(action: string) {
    getIpc().send('menu-bar-action', action);
  }

  /** Functions don't travel: each is known by a number. */
  private describe(entries: MenuBarEntry[]): object[] {
    return entries.map(({ click, submenu, ...entry }) => ({
      ...entry,
      clickId: click && this.clicks.push(click) - 1,
      submenu: submenu && this.describe(submenu),
    }));
  }
}
