import { BehaviorSubject, firstValueFrom, Subject } from 'rxjs';
import { Inject } from 'services/core';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import { EmbeddedPage, isAbortedLoad } from 'shell/client/embedded-page';
import { GuestApiHandler } from 'shell/client/guest-api-handler';
import { Allowance } from 'util/allowance';
import { v4 as uuid } from 'uuid';
import type { PlatformAppsService } from '.';
import { getBaseUrl, getPageUrl } from './addresses';
import { PlatformAppsApi } from './api';
import {
  type AppPage,
  EAppPageSlot,
  findPage,
  type LoadedApp,
  type PageTransform,
} from './records';
import { getAppSettings } from './settings';

interface ContainerInfo {
  id: string;
  slot: EAppPageSlot;
  /** It stays when no view shows it. */
  persistent: boolean;
  container: EmbeddedPage;
  appId: string;
  transform: BehaviorSubject<PageTransform>;
  mountedWindows: string[];
  /** Settled with its first document, or with its end. */
  arrival: Promise<unknown>;
}

const unmounted = { mounted: false, shellWindowId: null, tarvoWindowId: null };

const isPersistent = (page: AppPage) => !!page.persistent || page.slot === EAppPageSlot.Background;

function getScriptRules(app: LoadedApp) {
  const { allowedScriptUrls, allowedScriptHosts, alwaysAllowedHost } = getAppSettings();
  return {
    addresses: allowedScriptUrls,
    hosts: [alwaysAllowedHost, ...allowedScriptHosts],
    folder: app.unpacked ? `http://localhost:${app.devPort}` : getBaseUrl(app),
  };
}

/** Makes, shows and ends the embedded pages in which apps run. */
export class PlatformContainerManager {
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  private readonly containers = new Map<string, ContainerInfo>();
  /** Before any page, so that it keeps the link that opens an app's first one. */
  private readonly apiManager = new PlatformAppsApi();

  constructor() {
    // The view in a window that closes has no time to say so.
    this.windowsService.windowDestroyed.subscribe(windowId => {
      for (const { id, mountedWindows } of this.containers.values()) {
        if (mountedWindows.includes(windowId)) this.unmountContainer(id, windowId);
      }
    });
  }

  registerApp(app: LoadedApp) {
    this.unregisterApp(app);
    this.createPersistent(app);
  }

  unregisterApp(app: LoadedApp) {
    for (const info of this.containersOf(app)) this.destroy(info);
  }

  /** Persistent pages that have failed come back. */
  refreshContainers(app: LoadedApp) {
    for (const info of this.containersOf(app)) this.load(app, info);
    this.createPersistent(app);
  }

  mountContainer(app: LoadedApp, slot: EAppPageSlot, shellWindowId: string, tarvoWindowId: string) {
    const page = findPage(app, slot);
    if (!page) return null;
    const info = this.findOrCreate(app, page);
    info.container.attach(shellWindowId);
    info.mountedWindows.push(shellWindowId);
    this.publish(info, { mounted: true, shellWindowId, tarvoWindowId });
    return info.id;
  }

  async waitForContainer(containerId: string) {
    await this.containers.get(containerId)?.arrival;
  }

  setContainerBounds(containerId: string, pos: PageTransform['pos'], size: PageTransform['size']) {
    const info = this.containers.get(containerId);
    if (!info) return;
    info.container.setBounds({ ...pos, width: size.x, height: size.y });
    this.publish(info, { pos, size });
  }

  unmountContainer(containerId: string, shellWindowId: string) {
    const info = this.containers.get(containerId);
    if (!info) return;
    info.container.detach(shellWindowId);
    info.mountedWindows = info.mountedWindows.filter(id => id !== shellWindowId);
    if (info.transform.value.shellWindowId !== shellWindowId) return;
    this.publish(info, unmounted);
    if (!info.persistent) this.destroy(info);
  }

  private containersOf(app: LoadedApp) {
    return [...this.containers.values()].filter(({ appId }) => appId === app.id);
  }

  private createPersistent(app: LoadedApp) {
    for (const page of app.manifest.pages.filter(isPersistent)) this.findOrCreate(app, page);
  }

  private findOrCreate(app: LoadedApp, page: AppPage) {
    return this.containersOf(app).find(({ slot }) => slot === page.slot) ?? this.create(app, page);
  }

  private create(app: LoadedApp, page: AppPage): ContainerInfo {
    const container = new EmbeddedPage({
      partition: `platformApp-${app.id}-${this.userService.platformId}-${app.unpacked}`,
      enableGuestApi: true,
      scriptRules: getScriptRules(app),
    });
    const documentEnded = new Subject<void>();
    const origin = { x: 0, y: 0 };
    const info: ContainerInfo = {
      id: uuid(),
      slot: page.slot,
      persistent: isPersistent(page),
      container,
      appId: app.id,
      transform: new BehaviorSubject<PageTransform>({ pos: origin, size: origin, ...unmounted }),
      mountedWindows: [],
      arrival: firstValueFrom(documentEnded),
    };
    this.containers.set(info.id, info);

    container.on('navigated', () => documentEnded.next());
    info.transform.subscribe({ complete: () => documentEnded.next() });
    const v1 = this.apiManager.getApi(app, container.id, info.transform, documentEnded);
    new GuestApiHandler().exposeApi(container.id, { v1 }, [new URL(getBaseUrl(app)).origin]);

    container.refuseNavigations();
    // An app that keeps trying would push everything else out of the log.
    const warnings = new Allowance(20, 0.1);
    container.on('script-cancelled', address => {
      if (!warnings.spend()) return;
      const shown = address.slice(0, 500);
      console.warn(`Canceling request to ${shown} by app ${app.id}: ${app.manifest.name}`);
    });
    container.on('failed', reason => this.fail(info, reason));
    container.on('destroyed', () => this.fail(info, 'It has ended'));
    container.on('browser-key', ({ ctrlKey, shiftKey, code }) => {
      if (app.beta && ctrlKey && shiftKey && code === 'KeyI') container.openDevTools();
    });
    if (app.unpacked) container.openDevTools();
    this.load(app, info);
    return info;
  }

  private load(app: LoadedApp, info: ContainerInfo) {
    info.container
      .load(getPageUrl(app, findPage(app, info.slot)!.file))
      .catch(error => isAbortedLoad(error) || this.fail(info, error.message));
  }

  private fail(info: ContainerInfo, reason: string) {
    if (!this.containers.has(info.id)) return;
    console.warn(`The page ${info.slot} of the app ${info.appId} has failed: ${reason}`);
    this.destroy(info);
    this.platformAppsService.containerFailed.next(info.id);
  }

  private destroy({ id, transform, container }: ContainerInfo) {
    this.containers.delete(id);
    transform.complete();
    container.destroy();
  }

  private publish({ transform }: ContainerInfo, patch: Partial<PageTransform>) {
    transform.next({ ...transform.value, ...patch });
  }
}
