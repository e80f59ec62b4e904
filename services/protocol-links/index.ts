import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { GuestCamService } from 'services/guest-cam';
import type { NavigationService } from 'services/navigation';
import type { PlatformAppStoreService } from 'services/platform-app-store';
import type { PlatformAppsService } from 'services/platform-apps';
import type { SettingsService } from 'services/settings';
import type { SettingsCategory } from 'services/settings/categories';
import { ESideNavKey, ProtocolLinkKeyMap, type SideNavService } from 'services/side-nav';
import type { UserService } from 'services/user';
import { getIpc } from 'shell/client/ipc';

/** `tarvo://BASE/PATH?QUERY` */
interface ProtocolLink {
  url: string;
  base: string;
  /** Begins with a slash. */
  path: string;
  query: URLSearchParams;
}

/** Opens what links on web pages lead to. */
export class ProtocolLinksService extends Service {
  @Inject() private userService!: UserService;
  @Inject() private navigationService!: NavigationService;
  @Inject() private sideNavService!: SideNavService;
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private platformAppStoreService!: PlatformAppStoreService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private guestCamService!: GuestCamService;

  /** Links to an app that runs. */
  appProtocolLink = new Subject<ProtocolLink & { appId: string }>();

  private handlers: Record<string, (link: ProtocolLink) => void> = {
    library: link => this.navigateLibrary(link),
    paypalauth: () => this.updateUserBillingInfo(),
    app: link => this.navigateApp(link),
    settings: link => this.openSettings(link),
    join: link => this.guestCamJoin(link),
  };

  /** Handles those of the command line, and from now on those that arrive. */
  start(argv: string[]) {
    getIpc().on('protocolLink', (link: string) => this.handleLink(link));
    for (const link of argv) if (link.startsWith('tarvo://')) this.handleLink(link);
  }

  handleLink(link: string) {
    if (!URL.canParse(link)) return;
    const { host, pathname, searchParams } = new URL(link);
    if (!Object.hasOwn(this.handlers, host)) return;
    try {
      this.handlers[host]({ url: link, base: host, path: pathname, query: searchParams });
    } catch (error) {
      // Any web page can lead here with anything; the next link must still open.
      console.warn(`A link could not be opened: ${error}`);
    }
  }

  private navigateLibrary({ path, query }: ProtocolLink) {
    const [, type, id] = /^\/(.+)\/([^/]+)$/.exec(path) ?? [];
    if (!this.userService.isLoggedIn || !id) return;
    const install = query.get('install') ?? undefined;
    this.navigationService.navigate('BrowseOverlays', { type, id, install });
    // Only the wide menu shows the entries below "Overlays".
    const entry = ProtocolLinkKeyMap[type] ?? ESideNavKey.Scene;
    const { isOpen } = this.sideNavService.views;
    this.sideNavService.setCurrentMenuItem(isOpen ? entry : ESideNavKey.Themes);
  }

  private updateUserBillingInfo() {
    if (this.userService.isLoggedIn) this.platformAppStoreService.paypalAuthSuccess();
  }

  private navigateApp(link: ProtocolLink) {
    const appId = /\w+/.exec(link.path)?.[0];
    if (!this.userService.isLoggedIn || !appId) return;
    if (this.platformAppsService.views.getApp(appId)) {
      this.navigationService.navigateApp(appId);
      this.appProtocolLink.next({ ...link, appId });
    } else {
      const entry = ESideNavKey.AppsStoreHome;
      this.navigationService.navigate('PlatformAppStore', { appId }, entry);
    }
  }

  private openSettings({ path }: ProtocolLink) {
    const category = decodeURIComponent(path.slice(1)) || undefined;
    // The window shows its first page in place of one that it doesn't have.
    this.settingsService.showSettings(category as SettingsCategory | undefined);
  }

  private guestCamJoin({ path }: ProtocolLink) {
    void this.guestCamService.joinAsGuest(path.slice(1));
  }
}
