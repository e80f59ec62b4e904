import { Inject } from 'services/core';
import { EmbeddedPage, endPartition, isAbortedLoad } from 'shell/client/embedded-page';
import { asCallback, asNumber, asRecord, asText, ifGiven } from 'util/arguments';
import { clamp } from 'util/clamp';
import { isUrl } from 'util/requests';
import { v4 as uuid } from 'uuid';
import type { PlatformAppsService } from '../..';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiMethod, EApiPermissions, Module } from '../module';

export enum EAuthWindowEventType {
  AuthRedirect = 'auth_redirect',
  Show = 'show',
  Close = 'close',
}

export interface AuthWindowEvent {
  type: EAuthWindowEventType;
  /** Of a redirect. */
  url?: string;
}

function isListed(authUrl: string, listed: string[]) {
  if (!URL.canParse(authUrl)) return false;
  const { protocol, host, pathname } = new URL(authUrl);
  const entries = listed.filter(entry => URL.canParse(entry)).map(entry => new URL(entry));
  return isUrl(protocol) && entries.some(url => url.host === host && url.pathname === pathname);
}

const asLength = (value: unknown, name: string) =>
  Math.round(clamp(ifGiven(value, name, asNumber) || 600, 100, 4000));

/** A window in which the user signs in to an app's own service. */
export class AuthorizationModule extends Module {
  readonly moduleName = 'Authorization';
  readonly permissions = [EApiPermissions.Authorization];

  @Inject() private platformAppsService!: PlatformAppsService;

  /** By the app's id. */
  private readonly windowHandles = new Map<string, EmbeddedPage>();

  constructor() {
    super();
    this.platformAppsService.appUnload.subscribe(appId => this.windowHandles.get(appId)?.destroy());
  }

  @apiMethod(disturbing)
  showAuthorizationWindow(
    { app }: ApiCallContext,
    authUrl: unknown,
    options: unknown,
    eventHandler: unknown,
  ) {
    if (this.windowHandles.has(app.id)) {
      throw new Error('This application already has an open authorization window!');
    }
    const address = asText(authUrl, 'authUrl');
    if (!isListed(address, app.manifest.authorizationUrls ?? [])) {
      throw new Error('Authorization URL is not allowlisted in the application manifest!');
    }
    const given = asRecord(options, 'options');
    const size = {
      width: asLength(given.width, 'width'),
      height: asLength(given.height, 'height'),
    };
    const title = ifGiven(given.title, 'title', asText);
    const tell = asCallback<AuthWindowEvent>(eventHandler);

    const partition = uuid();
    const page = new EmbeddedPage({ partition, watchedScheme: 'tarvo-oauth' });
    this.windowHandles.set(app.id, page);
    const giveUp = (reason: unknown) => {
      if (!page.isDestroyed) console.warn(`The sign-in of the app ${app.id} has failed: ${reason}`);
      page.destroy();
    };

    page.on('scheme-requested', url => {
      if (page.isDestroyed) return;
      tell({ type: EAuthWindowEventType.AuthRedirect, url });
      page.destroy();
    });
    page.on('destroyed', () => {
      this.windowHandles.delete(app.id);
      endPartition(partition);
      tell({ type: EAuthWindowEventType.Close });
    });
    const stopWaiting = page.on('document-ready', () => {
      stopWaiting();
      if (page.isDestroyed) return;
      // The window is called what its document is called, and may be gone before the answer.
      if (title) page.runScript(`document.title ||= ${JSON.stringify(title)}`).catch(() => {});
      page.showAlone(size);
      tell({ type: EAuthWindowEventType.Show });
    });
    page.on('failed', giveUp);
    if (app.unpacked) page.openDevTools();
    page.load(new URL(address).href).catch(error => isAbortedLoad(error) || giveUp(error));
  }

  @apiMethod()
  closeAuthorizationWindow({ app }: ApiCallContext) {
    this.windowHandles.get(app.id)?.destroy();
  }
}
