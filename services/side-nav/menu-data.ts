import { $t } from 'services/i18n';
import type { AppPage } from 'services/navigation';

export enum EMenuItemKey {
  Editor = 'editor',
  LayoutEditor = 'layout-editor',
  StudioMode = 'studio-mode',
  Themes = 'themes',
  AppStore = 'app-store',
  Highlighter = 'highlighter',
  RecordingHistory = 'recording-history',
  ThemeAudit = 'theme-audit',
  DevTools = 'dev-tools',
  Dashboard = 'dashboard',
  GetHelp = 'get-help',
  Settings = 'settings',
  Login = 'login',
}

export enum ESubMenuItemKey {
  Scene = 'browse-overlays',
  Widget = 'browse-overlays-widgets',
  Sites = 'browse-overlays-sites',
  Collectibles = 'browse-overlays-collectibles',
  AppsStoreHome = 'platform-app-store-home',
  AppsManager = 'platform-app-store-manager',
  DashboardHome = 'dashboard-home',
  Parlio = 'dashboard-parlio',
  AlertBoxSettings = 'dashboard-alertbox',
  Widgets = 'dashboard-widgets',
  TipSettings = 'dashboard-tips',
  Multistream = 'dashboard-multistream',
}

export const ESideNavKey = { ...EMenuItemKey, ...ESubMenuItemKey };
export type ESideNavKey = EMenuItemKey | ESubMenuItemKey;

export enum ENavName {
  TopNav = 'top-nav',
  BottomNav = 'bottom-nav',
}

export interface SideNavMenuItem {
  key: string;
  target?: AppPage;
  /** Its name in the usage statistics. */
  trackingTarget?: string;
  icon?: string;
  /** The section of the library, or the page of the dashboard. */
  type?: string;
  subMenuItems?: SideNavMenuItem[];
  /** The user has it switched on. */
  isActive?: boolean;
  isExpanded: boolean;
}

export interface SideNavMenu {
  name: ENavName;
  menuItems: SideNavMenuItem[];
}

/** An app that is pinned to the menu. */
export interface SideNavApp {
  id: string;
  name: string;
  /** A path inside the app. */
  icon?: string;
  isActive: boolean;
}

/** Kinds of library items, as links name them. */
export const ProtocolLinkKeyMap: Record<string, ESideNavKey | undefined> = {
  overlay: ESideNavKey.Scene,
  'widget-theme': ESideNavKey.Widget,
  'site-theme': ESideNavKey.Sites,
};

export const loggedOutMenuItems: Pick<SideNavMenuItem, 'key' | 'target'>[] = [
  { key: EMenuItemKey.Editor, target: 'Studio' },
  { key: EMenuItemKey.RecordingHistory, target: 'RecordingHistory' },
];

/** Of the upper menu, where nobody can log in: all but what comes from the maker's service. */
export const noServiceMenuItems: typeof loggedOutMenuItems = [
  ...loggedOutMenuItems,
  { key: EMenuItemKey.LayoutEditor, target: 'LayoutEditor' },
  { key: EMenuItemKey.StudioMode },
  { key: EMenuItemKey.Highlighter, target: 'Highlighter' },
];

export const compactMenuItemKeys: string[] = [
  EMenuItemKey.Editor,
  EMenuItemKey.Themes,
  EMenuItemKey.AppStore,
  EMenuItemKey.Highlighter,
  EMenuItemKey.RecordingHistory,
];

const titles: Record<ESideNavKey, () => string> = {
  editor: () => $t('Editor'),
  'layout-editor': () => $t('Layout Editor'),
  'studio-mode': () => $t('Studio Mode'),
  themes: () => $t('Overlays'),
  'app-store': () => $t('App Store'),
  highlighter: () => $t('Highlighter'),
  'recording-history': () => $t('Recordings'),
  'theme-audit': () => $t('Theme Audit'),
  'dev-tools': () => 'Dev Tools',
  dashboard: () => $t('Dashboard'),
  'get-help': () => $t('Get Help'),
  settings: () => $t('Settings'),
  login: () => $t('Login'),
  'browse-overlays': () => $t('Scene'),
  'browse-overlays-widgets': () => $t('Alerts and Widgets'),
  'browse-overlays-sites': () => $t('Sites'),
  'browse-overlays-collectibles': () => $t('Collectibles'),
  'platform-app-store-home': () => $t('Apps Store Home'),
  'platform-app-store-manager': () => $t('Apps Manager'),
  'dashboard-home': () => $t('Dashboard Home'),
  'dashboard-parlio': () => $t('Parlio'),
  'dashboard-alertbox': () => $t('Alert Box Settings'),
  'dashboard-widgets': () => $t('Widgets'),
  'dashboard-tips': () => $t('Tip Settings'),
  'dashboard-multistream': () => $t('Multistream'),
};

export const menuTitles = (key: string): string | undefined =>
  Object.hasOwn(titles, key) ? titles[key as ESideNavKey]() : undefined;

type Fields = Omit<SideNavMenuItem, 'key' | 'isExpanded'>;

function createItems<Key extends string>(table: Record<Key, Fields>) {
  const entries = Object.entries<Fields>(table).map(([key, fields]) => [
    key,
    { key, ...fields, isExpanded: false },
  ]);
  return Object.fromEntries(entries) as Record<Key, SideNavMenuItem>;
}

export function SideBarSubMenuItems() {
  const library = { target: 'BrowseOverlays', trackingTarget: 'themes' } as const;
  const store = { target: 'PlatformAppStore', trackingTarget: 'app-store' } as const;
  const dashboard = { trackingTarget: 'dashboard' };
  return createItems<ESubMenuItemKey>({
    'browse-overlays': { ...library, type: 'overlays' },
    'browse-overlays-widgets': { ...library, type: 'widget-themes' },
    'browse-overlays-sites': { ...library, type: 'site-themes', isActive: false },
    'browse-overlays-collectibles': { ...library, type: 'collectibles' },
    'platform-app-store-home': store,
    'platform-app-store-manager': { ...store, type: 'profile' },
    'dashboard-home': dashboard,
    'dashboard-parlio': { ...dashboard, type: 'parlio' },
    'dashboard-alertbox': { ...dashboard, type: 'alertbox' },
    'dashboard-widgets': { ...dashboard, type: 'widgets' },
    'dashboard-tips': { ...dashboard, type: 'tipping/settings' },
    'dashboard-multistream': { ...dashboard, type: 'multistream' },
  });
}

export function SideNavMenuItems() {
  const subItems = SideBarSubMenuItems();
  const pick = (...names: (keyof typeof ESubMenuItemKey)[]) =>
    names.map(name => subItems[ESubMenuItemKey[name]]);
  const tool = (icon: string) => ({ icon, isActive: true });
  const page = (target: AppPage, trackingTarget: string, icon: string) => ({
    target,
    trackingTarget,
    ...tool(icon),
  });
  return createItems<EMenuItemKey>({
    editor: page('Studio', 'editor', 'icon-studio'),
    'layout-editor': page('LayoutEditor', 'layout-editor', 'fas fa-th-large'),
    'studio-mode': tool('icon-studio-mode-3'),
    themes: {
      ...page('BrowseOverlays', 'themes', 'icon-themes'),
      subMenuItems: pick('Scene', 'Widget', 'Collectibles'),
    },
    'app-store': {
      ...page('PlatformAppStore', 'app-store', 'icon-store'),
      subMenuItems: pick('AppsStoreHome', 'AppsManager'),
    },
    highlighter: page('Highlighter', 'highlighter', 'icon-highlighter'),
    'recording-history': page('RecordingHistory', 'recording-history', 'icon-play-round'),
    'theme-audit': page('ThemeAudit', 'themeaudit', 'fas fa-exclamation-triangle'),
    'dev-tools': { trackingTarget: 'devtools', icon: 'icon-developer' },
    dashboard: {
      ...tool('icon-dashboard'),
      subMenuItems: pick(
        'DashboardHome',
        'Parlio',
        'AlertBoxSettings',
        'Widgets',
        'TipSettings',
        'Multistream',
      ),
    },
    'get-help': tool('icon-question'),
    settings: tool('icon-settings'),
    login: tool('icon-user'),
  });
}

function createMenu(name: ENavName, names: (keyof typeof EMenuItemKey)[]): SideNavMenu {
  const items = SideNavMenuItems();
  return { name, menuItems: names.map(member => items[EMenuItemKey[member]]) };
}

export const SideBarTopNavData = () =>
  createMenu(ENavName.TopNav, [
    'Editor',
    'LayoutEditor',
    'StudioMode',
    'Themes',
    'AppStore',
    'Highlighter',
    'RecordingHistory',
    'ThemeAudit',
  ]);

export const SideBarBottomNavData = () =>
  createMenu(ENavName.BottomNav, ['DevTools', 'Dashboard', 'GetHelp', 'Settings', 'Login']);
