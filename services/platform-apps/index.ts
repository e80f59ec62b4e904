import { StatefulService, ViewHandler } from 'services/core';

/** Where a page of an app shows. */
export enum EAppPageSlot {
  TopNav = 'top_nav',
  Chat = 'chat',
  Background = 'background',
  PopOut = 'pop_out',
}

export interface LoadedApp {
  id: string;
  enabled: boolean;
  /** From a folder of its developer. */
  unpacked: boolean;
  /** Those that have a window of their own now. */
  poppedOutSlots?: EAppPageSlot[];
  manifest: {
    name: string;
    pages: { slot: EAppPageSlot; allowPopout?: boolean }[];
    sources: { id: string; name: string; redirectPropertiesToTopNavSlot?: boolean }[];
  };
}

interface PlatformAppsState {
  devMode: boolean;
  loadedApps: LoadedApp[];
}

class PlatformAppsViews extends ViewHandler<PlatformAppsState> {
  getApp(appId: string) {
    return this.state.loadedApps.find(app => app.id === appId);
  }

  get enabledApps() {
    return this.state.loadedApps.filter(app => app.enabled);
  }

  /** The enabled apps that have a page for the slot. */
  getAppsWithPage(slot: EAppPageSlot) {
    return this.enabledApps.filter(app => app.manifest.pages.some(page => page.slot === slot));
  }

  canPopOut(appId: string, slot: EAppPageSlot) {
    const app = this.enabledApps.find(({ id }) => id === appId);
    const page = app?.manifest.pages.find(page => page.slot === slot);
    return !!page && page.allowPopout !== false;
  }

  /** No app has an address yet. */
  getAssetUrl(_appId: string, _asset: string): string | undefined {
    return undefined;
  }
}

/** Apps by other developers that run inside the studio. Only an account has some. */
export class PlatformAppsService extends StatefulService<PlatformAppsState> {
  static override initialState: PlatformAppsState = { devMode: false, loadedApps: [] };

  override get views() {
    return new PlatformAppsViews(this.state);
  }

  unloadAllApps() {}

  /** No app is loaded yet, so there is no page to load again or to move into a window. */
  refreshApp(_appId: string) {}

  popOutAppPage(_appId: string, _pageSlot: EAppPageSlot) {}
}
