import { StatefulService, ViewHandler } from 'services/core';

interface LoadedApp {
  id: string;
  enabled: boolean;
  /** From a folder of its developer. */
  unpacked: boolean;
  manifest: { sources: { id: string; name: string; redirectPropertiesToTopNavSlot?: boolean }[] };
}

interface PlatformAppsState {
  devMode: boolean;
  loadedApps: LoadedApp[];
}

class PlatformAppsViews extends ViewHandler<PlatformAppsState> {
  getApp(appId: string) {
    return this.state.loadedApps.find(app => app.id === appId);
  }
}

/** Apps by other developers that run inside the studio. Only an account has some. */
export class PlatformAppsService extends StatefulService<PlatformAppsState> {
  static override initialState: PlatformAppsState = { devMode: false, loadedApps: [] };

  override get views() {
    return new PlatformAppsViews(this.state);
  }

  unloadAllApps() {}
}
