import type { AppService } from 'services/app';
import { InitAfter, Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import { storage } from 'services/core/storage';
import { type DismissablesService, EDismissable } from 'services/dismissables';
import type { LayoutService } from 'services/layout';
import { defaultTabId } from 'services/layout/tabs';
import type { UserService } from 'services/user';
import {
  EMenuItemKey,
  ENavName,
  loggedOutMenuItems,
  noServiceMenuItems,
  SideBarBottomNavData,
  SideBarTopNavData,
  type SideNavApp,
  type SideNavMenuItem,
  SideNavMenuItems,
} from './menu-data';
import { createDefaultState, restoreState, type SideNavState } from './state';

export * from './menu-data';

/** Menus that were stored with another version are built anew. */
const menuVersion = '1';

/** Accounts older than this keep the menu that they know. */
const compactMenuSince = new Date(2022, 11, 8).getTime();

const hiddenFromNewUsers: string[] = [EMenuItemKey.LayoutEditor, EMenuItemKey.StudioMode];

class SideNavViews extends ViewHandler<SideNavState> {
  @Inject() private userService!: UserService;

  get isOpen() {
    return this.state.isOpen;
  }

  get compactView() {
    return this.state.compactView;
  }

  get hasLegacyMenu() {
    return this.state.hasLegacyMenu;
  }

  get currentMenuItem() {
    return this.state.currentMenuItem;
  }

  get apps() {
    return this.state.apps;
  }

  get showCustomEditor() {
    return this.state.showCustomEditor;
  }

  get menuItemStatus(): Record<string, boolean | undefined> {
    const { menuItems } = this.state[ENavName.TopNav];
    return Object.fromEntries(menuItems.map(({ key, isActive }) => [key, isActive]));
  }

  /** Whether the user can arrange the menu, and has the tabs and tools of the editor in it. */
  get isCustomizable() {
    const { isLoggedIn, hasNoService } = this.userService.views;
    return isLoggedIn || hasNoService;
  }

  get loggedOutMenuItemKeys() {
    return this.loggedOutMenuItems.map(({ key }) => key);
  }

  get loggedOutMenuItemTargets() {
    return this.loggedOutMenuItems.flatMap(({ target }) => target ?? []);
  }

  getExpandedMenuItems(name?: ENavName) {
    if (!name) return undefined;
    return this.state[name].menuItems.filter(item => item.isExpanded).map(({ key }) => key);
  }

  getMenuItemData(name: ENavName, key: string) {
    return this.state[name].menuItems.find(item => item.key === key);
  }

  private get loggedOutMenuItems() {
    return this.userService.views.hasNoService ? noServiceMenuItems : loggedOutMenuItems;
  }
}

/** The menus at the left of the main window, and the apps that are pinned there. */
@InitAfter('UserService')
export class SideNavService extends PersistentStatefulService<SideNavState> {
  static override defaultState = createDefaultState();

  /** The base would lay a stored menu over the default one position by position, and mix their items. */
  static override get initialState() {
    return restoreState((storage.getRecord(this.localStorageKey) ?? {}) as Partial<SideNavState>);
  }

  @Inject() private appService!: AppService;
  @Inject() private dismissablesService!: DismissablesService;
  @Inject() private layoutService!: LayoutService;
  @Inject() private userService!: UserService;

  override init() {
    super.init();
    if (this.state.version !== menuVersion) {
      this.UPDATE_MENU_ITEMS(ENavName.TopNav, SideBarTopNavData().menuItems);
      this.UPDATE_MENU_ITEMS(ENavName.BottomNav, SideBarBottomNavData().menuItems);
      this.SET_VERSION(menuVersion);
    }
    this.userService.userLoginFinished.subscribe(() => this.handleUserLogin());
    this.handleDismissables();
    this.ensureRecordingsItem();
    const { currentTab } = this.layoutService.state;
    this.setCurrentMenuItem(currentTab === defaultTabId ? EMenuItemKey.Editor : currentTab);
  }

  override get views() {
    return new SideNavViews(this.state);
  }

  toggleMenuStatus() {
    this.OPEN_CLOSE_MENU();
  }

  setCurrentMenuItem(key: string) {
    this.SET_CURRENT_MENU_ITEM(key);
  }

  setCompactView(isCompact: boolean) {
    this.SET_COMPACT_VIEW(isCompact);
  }

  handleUserLogin() {
    if (!this.isLegacyAccount && this.state.hasLegacyMenu) this.SET_NEW_USER_LOGIN();
    const { currentTab } = this.layoutService.state;
    if (this.state.currentMenuItem !== currentTab) this.setCurrentMenuItem(currentTab);
    this.dismissablesService.dismiss(EDismissable.LoginPrompt);
  }

  /** The login tip is for who has no account; the menu is news only to who knew the one before. */
  handleDismissables() {
    const { dismissablesService, isLegacyAccount } = this;
    if (isLegacyAccount || this.userService.views.isLoggedIn) {
      dismissablesService.dismiss(EDismissable.LoginPrompt);
    }
    if (!isLegacyAccount || this.appService.state.onboarded) {
      dismissablesService.dismiss(EDismissable.NewSideNav);
      dismissablesService.dismiss(EDismissable.CustomMenuSettings);
    }
  }

  /** Folds an item that is expanded. */
  expandMenuItem(navName: ENavName, key: string) {
    this.EXPAND_MENU_ITEM(navName, key);
  }

  toggleSidebarSubmenu(status?: boolean) {
    this.TOGGLE_SIDEBAR_SUBMENU(status);
  }

  setMenuItemStatus(navName: ENavName, key: string, status: boolean) {
    this.SET_MENU_ITEM_STATUS(navName, key, status);
  }

  toggleMenuItem(navName: ENavName, key: string, status?: boolean) {
    this.TOGGLE_MENU_ITEM(navName, key, status);
  }

  /** Unpins every app that is not among them. */
  updateAllApps(loadedApps: { id: string }[]) {
    this.UPDATE_ALL_APPS(loadedApps);
  }

  /** Shows or hides an app, which stays pinned. */
  toggleApp(appId: string) {
    this.TOGGLE_APP(appId);
  }

  replaceApp(newApp: SideNavApp, index: number) {
    this.REPLACE_APP(newApp, index);
  }

  private get isLegacyAccount() {
    const { createdAt } = this.userService.state;
    return !!createdAt && createdAt < compactMenuSince;
  }

  /** Menus were stored before there was one. */
  private ensureRecordingsItem() {
    if (this.views.getMenuItemData(ENavName.TopNav, EMenuItemKey.RecordingHistory)) return;
    const recordings = SideNavMenuItems()[EMenuItemKey.RecordingHistory];
    const { menuItems } = this.state[ENavName.TopNav];
    this.UPDATE_MENU_ITEMS(ENavName.TopNav, menuItems.toSpliced(-2, 0, recordings));
  }

  @mutation()
  private SET_COMPACT_VIEW(isCompact: boolean) {
    this.state.compactView = isCompact;
  }

  @mutation()
  private SET_NEW_USER_LOGIN() {
    Object.assign(this.state, {
      isOpen: true,
      hasLegacyMenu: false,
      compactView: true,
      showCustomEditor: false,
    });
    this.state[ENavName.TopNav].menuItems = SideBarTopNavData().menuItems.map(item => ({
      ...item,
      isActive: !hiddenFromNewUsers.includes(item.key),
    }));
    changeItem(this.state, ENavName.BottomNav, EMenuItemKey.Dashboard, () => ({
      isExpanded: true,
    }));
  }

  @mutation()
  private OPEN_CLOSE_MENU() {
    this.state.isOpen = !this.state.isOpen;
  }

  @mutation()
  private TOGGLE_SIDEBAR_SUBMENU(status?: boolean) {
    this.state.showCustomEditor = status ?? !this.state.showCustomEditor;
  }

  @mutation()
  private TOGGLE_MENU_ITEM(navName: ENavName, key: string, status?: boolean) {
    changeItem(this.state, navName, key, item => ({ isActive: status ?? !item.isActive }));
  }

  @mutation()
  private SET_MENU_ITEM_STATUS(navName: ENavName, key: string, status: boolean) {
    changeItem(this.state, navName, key, () => ({ isActive: status }));
  }

  @mutation()
  private UPDATE_ALL_APPS(currentApps: { id: string }[]) {
    const ids = currentApps.map(({ id }) => id);
    this.state.apps = this.state.apps.map(app => (app && ids.includes(app.id) ? app : null));
  }

  @mutation()
  private TOGGLE_APP(appId: string) {
    const app = this.state.apps.find(app => app?.id === appId);
    if (app) app.isActive = !app.isActive;
  }

  @mutation()
  private REPLACE_APP(newApp: SideNavApp, index: number) {
    this.state.apps = this.state.apps.map((app, slot) => {
      if (slot === index) return { ...newApp };
      return app?.id === newApp.id ? null : app;
    });
  }

  @mutation()
  private EXPAND_MENU_ITEM(navName: ENavName, key: string) {
    changeItem(this.state, navName, key, item => ({ isExpanded: !item.isExpanded }));
  }

  @mutation()
  private SET_CURRENT_MENU_ITEM(key: string) {
    this.state.currentMenuItem = key;
  }

  @mutation()
  private UPDATE_MENU_ITEMS(navName: ENavName, menuItems: SideNavMenuItem[]) {
    this.state[navName] = { name: navName, menuItems: [...menuItems] };
  }

  @mutation()
  private SET_VERSION(version: string) {
    this.state.version = version;
  }
}

function changeItem(
  state: SideNavState,
  navName: ENavName,
  key: string,
  getPatch: (item: SideNavMenuItem) => Partial<SideNavMenuItem>,
) {
  const menu = state[navName];
  menu.menuItems = menu.menuItems.map(item =>
    item.key === key ? { ...item, ...getPatch(item) } : item,
  );
}
