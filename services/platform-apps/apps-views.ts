import { ViewHandler } from 'services/core';
import { getAssetUrl } from './addresses';
import { type EAppPageSlot, findPage, type LoadedApp } from './records';
import { getAppSettings } from './settings';

export interface PlatformAppsState {
  /** The account may load an unpacked app. */
  devMode: boolean;
  loadedApps: LoadedApp[];
  storeVisible: boolean;
}

export class PlatformAppsViews extends ViewHandler<PlatformAppsState> {
  /** Of an unpacked app and its twin from the store, the enabled one. */
  getApp(appId: string): LoadedApp | undefined {
    const records = this.state.loadedApps.filter(app => app.id === appId);
    return records.find(app => app.enabled) ?? records[0];
  }

  getAppSource(appId: string, appSourceId: string) {
    return this.getApp(appId)?.manifest.sources.find(({ id }) => id === appSourceId);
  }

  get enabledApps() {
    return this.state.loadedApps.filter(app => app.enabled);
  }

  get productionApps() {
    return this.state.loadedApps.filter(app => !app.unpacked);
  }

  get unpackedApp() {
    return this.state.loadedApps.find(app => app.unpacked);
  }

  /** The enabled apps that have a page for the slot. */
  getAppsWithPage(slot: EAppPageSlot) {
    return this.enabledApps.filter(app => findPage(app, slot));
  }

  canPopOut(appId: string, slot: EAppPageSlot) {
    const app = this.getApp(appId);
    const page = findPage(app, slot);
    return !!app?.enabled && !!page && page.allowPopout !== false;
  }

  getAssetUrl(appId: string, asset: string): string | null {
    const app = this.getApp(appId);
    return app ? getAssetUrl(app, asset) : null;
  }

  getDelisted(appId: string) {
    return this.getApp(appId)?.delisted ?? false;
  }

  isAppHighlyPrivileged(appId: string) {
    return getAppSettings().highlyPrivilegedAppIds.includes(appId);
  }
}
