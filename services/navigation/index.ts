import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import { type ObjectSchema, RealmObject } from 'services/realm';
import type { SettingsCategory } from 'services/settings/categories';
import type { SideNavService } from 'services/side-nav';

const appPages = [
  'Studio',
  'Onboarding',
  'BrowseOverlays',
  'PatchNotes',
  'PlatformAppMainPage',
  'PlatformAppStore',
  'PlatformMerge',
  'LayoutEditor',
  'AlertboxLibrary',
  'RecordingHistory',
  'StreamScheduler',
  'Highlighter',
  'Grow',
  'ThemeAudit',
] as const;

export type AppPage = (typeof appPages)[number];

export const isAppPage = (name: string): name is AppPage => appPages.includes(name as AppPage);

export type PageParams = Record<string, unknown>;

/** Which page the main window shows, and which category the settings window. Lasts for one run. */
class NavigationServiceEphemeralState extends RealmObject {
  currentPage!: AppPage;
  params!: PageParams;
  currentSettingsTab!: SettingsCategory;

  static override schema: ObjectSchema = {
    name: 'NavigationServiceEphemeralState',
    properties: {
      currentPage: { type: 'string', default: 'Studio' },
      params: { type: 'dictionary', objectType: 'mixed', default: {} },
      currentSettingsTab: { type: 'string', default: 'General' },
    },
  };
}

NavigationServiceEphemeralState.register();

export class NavigationService extends Service {
  @Inject() private sideNavService!: SideNavService;

  state = NavigationServiceEphemeralState.inject();

  navigated = new Subject<{ currentPage: AppPage; params: PageParams }>();

  navigate(page: AppPage, params: PageParams = {}, setMenuItem?: string) {
    if (setMenuItem) this.sideNavService.setCurrentMenuItem(setMenuItem);
    this.setPageNavigation(page, params);
    this.navigated.next({ currentPage: page, params });
  }

  navigateApp(appId: string, key?: string) {
    this.navigate('PlatformAppMainPage', { appId });
    this.sideNavService.setCurrentMenuItem(key ?? appId);
  }

  setPageNavigation(page: AppPage, params: PageParams) {
    this.state.db.write(() => {
      this.state.currentPage = page;
      this.state.params = params;
    });
  }

  setSettingsNavigation(category: SettingsCategory) {
    this.state.db.write(() => {
      this.state.currentSettingsTab = category;
    });
  }
}
