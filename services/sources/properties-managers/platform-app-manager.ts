import { Subscription } from 'rxjs';
import { Inject } from 'services/core';
import type { PlatformAppsService } from 'services/platform-apps';
import type { StreamingService } from 'services/streaming';
import type { UserService } from 'services/user';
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
  @Inject() private streamingService!: StreamingService;
  @Inject() private userService!: UserService;

  override readonly denylist = ['url', 'is_local_file', 'local_file'];
  override readonly customUIComponent = 'PlatformAppProperties';

  private readonly watches = new Subscription();

  override init() {
    const { appLoad, appUnload, sourceRefresh } = this.platformAppsService;
    this.showOwnPage();
    const isOwn = (appId: string) => appId === this.settings.appId;
    this.watches.add(appLoad.subscribe(({ id }) => isOwn(id) && this.showOwnPage()));
    this.watches.add(appUnload.subscribe(appId => isOwn(appId) && void this.endPage()));
    this.watches.add(
      sourceRefresh.subscribe(appId => {
        if (isOwn(appId)) this.sourcesService.views.getSource(this.sourceId ?? '')?.refresh();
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

  /** An app that ends with the account leaves what is on air until the stream ends. */
  private async endPage() {
    if (!this.userService.isLoggedIn) await this.streamingService.untilOffAir();
    if (!this.destroyed) this.showOwnPage();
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
