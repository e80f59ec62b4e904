import { Inject, StatefulService, ViewHandler } from 'services/core';
import type { VideoSettingsService } from 'services/video-settings';

/** Where a page of an app shows. */
export enum EAppPageSlot {
  TopNav = 'top_nav',
  Chat = 'chat',
  Background = 'background',
  PopOut = 'pop_out',
}

/** A page that an app offers as a source. */
interface AppSource {
  id: string;
  name: string;
  about?: { description: string; bullets?: string[]; bannerImage?: string };
  /** In pixels, or as shares of the canvas. */
  initialSize?: { type: 'absolute' | 'relative'; width: number; height: number };
  redirectPropertiesToTopNavSlot?: boolean;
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
    /** A path inside the app. */
    icon?: string;
    pages: { slot: EAppPageSlot; allowPopout?: boolean }[];
    sources?: AppSource[];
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

  getAppSource(appId: string, appSourceId: string) {
    return this.getApp(appId)?.manifest.sources?.find(({ id }) => id === appSourceId);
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

  @Inject() private videoSettingsService!: VideoSettingsService;

  override get views() {
    return new PlatformAppsViews(this.state);
  }

  /** Of a new source. */
  getAppSourceSize(appId: string, appSourceId: string): { width: number; height: number } {
    const size = this.views.getAppSource(appId, appSourceId)?.initialSize;
    if (size?.type === 'absolute') return { width: size.width, height: size.height };
    if (size?.type !== 'relative') return { width: 800, height: 600 };
    const { baseWidth, baseHeight } = this.videoSettingsService.baseResolutions.horizontal;
    return { width: size.width * baseWidth, height: size.height * baseHeight };
  }

  unloadAllApps() {}

  /** No app is loaded yet, so there is no page to load again or to move into a window. */
  refreshApp(_appId: string) {}

  popOutAppPage(_appId: string, _pageSlot: EAppPageSlot) {}
}
