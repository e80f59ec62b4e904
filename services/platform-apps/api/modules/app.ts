import { type Subscription, take } from 'rxjs';
import { Inject } from 'services/core';
import type { NavigationService } from 'services/navigation';
import type { ProtocolLinksService } from 'services/protocol-links';
import { asBoolean, asCallback, asNumber, asRecord, asText, ifGiven } from 'util/arguments';
import { warnOfFailure } from 'util/requests';
import type { PlatformAppsService } from '../..';
import { EAppPageSlot } from '../../records';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiMethod, Module } from '../module';

export enum EPage {
  Editor = 'Editor',
  Live = 'Live',
  Themes = 'Themes',
  AppDetailsPage = 'AppDetailsPage',
}

/** One for each app. It goes with the document that gave it, so that no link is told to nobody. */
class Callbacks<Value> {
  private readonly entries = new Map<string, { call(value: Value): void; watch: Subscription }>();

  get(appId: string) {
    return this.entries.get(appId)?.call;
  }

  set({ app, documentEnded }: ApiCallContext, callback: unknown) {
    const call = asCallback<Value>(callback);
    this.entries.get(app.id)?.watch.unsubscribe();
    const watch = documentEnded.pipe(take(1)).subscribe(() => this.entries.delete(app.id));
    this.entries.set(app.id, { call, watch });
  }
}

/** An app's place in the studio: its pages, its windows and links to it. */
export class AppModule extends Module {
  readonly moduleName = 'App';
  readonly permissions = [];

  @Inject() private navigationService!: NavigationService;
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private protocolLinksService!: ProtocolLinksService;

  private readonly callbacks = new Callbacks<{ sourceId?: unknown }>();
  private readonly deepLinkCallbacks = new Callbacks<string>();
  private readonly pendingDeepLinks = new Map<string, string>();

  constructor() {
    super();
    this.navigationService.navigated.subscribe(({ currentPage, params: { appId, sourceId } }) => {
      if (currentPage !== 'PlatformAppMainPage') return;
      this.callbacks.get(String(appId))?.(sourceId ? { sourceId } : {});
    });
    this.protocolLinksService.appProtocolLink.subscribe(({ appId, url }) => {
      this.pendingDeepLinks.set(appId, url);
      this.deliverDeepLink(appId);
    });
  }

  @apiMethod()
  onNavigation(context: ApiCallContext, callback: unknown) {
    this.callbacks.set(context, callback);
    // A page that the user opens for a source can only ask once it is loaded.
    const { currentPage, params } = this.navigationService.state;
    const isOpenForSource = currentPage === 'PlatformAppMainPage' && params.sourceId;
    if (isOpenForSource && params.appId === context.app.id) {
      this.callbacks.get(context.app.id)?.({ sourceId: params.sourceId });
    }
  }

  @apiMethod(disturbing)
  navigate({ app }: ApiCallContext, page: unknown) {
    const { navigationService } = this;
    if (page === EPage.Editor) navigationService.navigate('Studio');
    if (page === EPage.Themes) navigationService.navigate('BrowseOverlays');
    if (page === EPage.AppDetailsPage) {
      navigationService.navigate('PlatformAppStore', { appId: app.id });
    }
  }

  @apiMethod(disturbing)
  reload({ app }: ApiCallContext) {
    this.platformAppsService
      .refreshApp(app.id)
      .catch(failure => warnOfFailure(`The app ${app.id} was not reloaded`, failure));
  }

  @apiMethod(disturbing)
  async popout({ app }: ApiCallContext, slot: unknown, windowOptions: unknown) {
    if (slot === EAppPageSlot.Background) return;
    const options = asRecord(windowOptions, 'windowOptions');
    const width = ifGiven(options.width, 'width', asNumber);
    const height = ifGiven(options.height, 'height', asNumber);
    await this.platformAppsService.popOutAppPage(app.id, asText(slot, 'slot') as EAppPageSlot, {
      resizable: ifGiven(options.resizable, 'resizable', asBoolean),
      title: ifGiven(options.title, 'title', asText),
      size: width && height ? { width, height } : undefined,
    });
  }

  @apiMethod()
  onDeepLink(context: ApiCallContext, callback: unknown) {
    this.deepLinkCallbacks.set(context, callback);
    this.deliverDeepLink(context.app.id);
  }

  private deliverDeepLink(appId: string) {
    const [callback, url] = [this.deepLinkCallbacks.get(appId), this.pendingDeepLinks.get(appId)];
    if (!callback || !url) return;
    this.pendingDeepLinks.delete(appId);
    callback(url);
  }
}
