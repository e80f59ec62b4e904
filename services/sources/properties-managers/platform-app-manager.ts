import { Subscription } from 'rxjs';
import { Inject } from 'services/core';
import type { PlatformAppsService } from 'services/platform-apps';
import type { PropertiesManagerSettings } from '../records';
import { PropertiesManager } from './properties-manager';

function asText(appSettings: unknown) {
  if (typeof appSettings === 'string') return appSettings;
  const text = JSON.stringify(appSettings ?? {});
  return text === '{}' ? '' : text;
}

/** For the source `appSourceId` of the app `appId`, which keeps its own data in `appSettings`. */
export class PlatformAppManager extends PropertiesManager {
  @Inject() private platformAppsService!: PlatformAppsService;

  override readonly denylist = ['url', 'is_local_file', 'local_file'];
  override readonly customUIComponent = 'PlatformAppProperties';

  private readonly watches = new Subscription();

  override init() {
    const { appLoad, appUnload, sourceRefresh } = this.platformAppsService;
    this.showOwnPage();
    this.watches.add(appLoad.subscribe(() => this.showOwnPage()));
    this.watches.add(appUnload.subscribe(() => this.showOwnPage()));
    this.watches.add(
      sourceRefresh.subscribe(appId => {
        if (appId !== this.settings.appId) return;
        this.sourcesService.views.getSource(this.sourceId ?? '')?.refresh();
      }),
    );
  }

  override destroy() {
    super.destroy();
    this.watches.unsubscribe();
  }

  override applySettings(patch: PropertiesManagerSettings) {
    super.applySettings(patch);
    this.showOwnPage();
  }

  /** None while the app doesn't run: a stored address may hold another user's token. */
  private showOwnPage() {
    const apps = this.platformAppsService;
    const { appId, appSourceId, appSettings } = this.settings;
    const page =
      apps.views.getApp(String(appId))?.enabled &&
      apps.getPageUrlForSource(String(appId), String(appSourceId), asText(appSettings));
    const url = page || '';
    if (url !== this.obsSource.settings.url) this.obsSource.update({ url });
  }
}
