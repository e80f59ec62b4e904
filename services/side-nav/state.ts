import {
  EMenuItemKey,
  ENavName,
  SideBarBottomNavData,
  SideBarTopNavData,
  type SideNavApp,
  type SideNavMenu,
} from './menu-data';

export interface SideNavState extends Record<ENavName, SideNavMenu> {
  /** Of the menu data that the menus were built from. */
  version: string;
  /** Wide, with titles. */
  isOpen: boolean;
  /** In the closed custom menu, each tab of the editor is an item of its own. */
  showCustomEditor: boolean;
  /** The menu for new users has not been put in its place. */
  hasLegacyMenu: boolean;
  /** An item's key, or the id of a tab or an app; with "sub-" before an id from a sub-menu. */
  currentMenuItem: string;
  compactView: boolean;
  /** Five slots. */
  apps: (SideNavApp | null)[];
}

export const createDefaultState = (): SideNavState => ({
  version: '0',
  isOpen: false,
  showCustomEditor: true,
  hasLegacyMenu: true,
  currentMenuItem: EMenuItemKey.Editor,
  compactView: false,
  apps: [null, null, null, null, null],
  [ENavName.TopNav]: SideBarTopNavData(),
  [ENavName.BottomNav]: SideBarBottomNavData(),
});

/** An entry that names no item of this menu gives way to the item that belongs in its place. */
function restoreMenu(stored: SideNavMenu | undefined, menu: SideNavMenu): SideNavMenu {
  const entries = stored?.menuItems;
  if (!Array.isArray(entries) || entries.length === 0) return menu;
  const menuItems = entries.flatMap((entry, index) => {
    const known = menu.menuItems.find(({ key }) => key === entry?.key);
    if (known) return { ...known, ...entry };
    const standIn = menu.menuItems[index];
    return standIn && !entries.some(other => other?.key === standIn.key) ? standIn : [];
  });
  return { ...menu, menuItems };
}

/** What was stored, with the default for whatever of it can't be used. */
export function restoreState(stored: Partial<SideNavState>): SideNavState {
  const defaults = createDefaultState();
  const { TopNav, BottomNav } = ENavName;
  return {
    ...defaults,
    ...stored,
    apps: defaults.apps.map((_, slot) => (stored.apps?.[slot]?.id ? stored.apps[slot] : null)),
    [TopNav]: restoreMenu(stored[TopNav], defaults[TopNav]),
    [BottomNav]: restoreMenu(stored[BottomNav], defaults[BottomNav]),
  };
}
