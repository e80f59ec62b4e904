import { InitAfter, Inject, mutation, StatefulService } from 'services/core';
import type { UrlService } from 'services/hosts';
import type { PlatformAppsService } from 'services/platform-apps';
import { forThisAccount } from 'services/platforms/account-requests';
import { fetchAnswer, readFailure, required } from 'services/platforms/answers';
import type { PlatformName } from 'services/platforms/platform-names';
import { hideInLog } from 'services/secrets/hide-in-log';
import type { DestinationTarget } from 'services/settings/streaming';
import type { StreamInfoView, StreamingService } from 'services/streaming';
import type { RelayTargets } from 'services/streaming/stream-targets';
import type { UserService } from 'services/user';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';
import { authorizedHeaders, warnOfFailure } from 'util/requests';
import { RelayChat } from './relay-chat';
import { getMode, listRelayTargets, type RelayMode, type RelayTarget } from './relay-targets';

interface RelayUserSettings {
  streamKey: string;
  enabled: boolean;
}

const relayOptions = { dcProtection: false, idleTimeout: 30 };
const goneStatuses = [404, 410];

/** Fails only once all have ended: a request that is still out would disturb the next try. */
async function whenAllEnded<Tasks extends readonly unknown[]>(tasks: readonly [...Tasks]) {
  await Promise.allSettled(tasks);
  return Promise.all(tasks);
}

/** The maker's relay, which sends one stream on to several destinations. */
@InitAfter('UserService')
export class RestreamService extends StatefulService<{ enabled: boolean; hasChatFailed: boolean }> {
  static override initialState = { enabled: true, hasChatFailed: false };

  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  /** The user's, once they are loaded. */
  settings?: RelayUserSettings;

  private chat = new RelayChat(hasFailed => this.SET_HAS_CHAT_FAILED(hasFailed));

  override init() {
    this.userService.userLogin.subscribe(() =>
      this.loadUserSettings().catch(failure =>
        warnOfFailure('The settings of the relay could not be read', failure),
      ),
    );
    this.userService.accountClosed.subscribe(() => {
      this.settings = undefined;
      this.SET_ENABLED(false);
      // Its address holds the account's token.
      this.deinitChat();
    });
    this.userService.scopeAdded.subscribe(() => {
      this.refreshChat();
      this.platformAppsService.refreshApp('restream');
    });
  }

  get shouldGoLiveWithRestream() {
    const { views } = this.streamingService;
    return views.isMultiplatformMode || views.isDualOutputMode;
  }

  get customDestinations() {
    const { settings } = this.streamingService.state.info;
    return settings?.customDestinations.filter(({ enabled }) => enabled) ?? [];
  }

  getMode(display?: CanvasDisplay) {
    return getMode(display);
  }

  getPlatformMode(platform: PlatformName) {
    return getMode(this.streamingService.views.getPlatformDisplayType(platform));
  }

  async loadUserSettings() {
    this.settings = await this.fetchUserSettings();
    this.SET_ENABLED(this.settings.enabled);
  }

  /** `view` answers for the settings that go live, here and in both halves. */
  async beforeGoLive(view: StreamInfoView = this.streamingService.views): Promise<RelayTargets> {
    const [targets] = await whenAllEnded([this.setupIngest(view), this.setupTargets(view)]);
    return targets;
  }

  /** Where the relay takes each canvas that goes through it. */
  async setupIngest(view: StreamInfoView = this.streamingService.views): Promise<RelayTargets> {
    const server = required((await this.fetchIngest())?.server, 'server');
    const toTarget = ({ streamKey: key }: RelayUserSettings): DestinationTarget => ({
      streamType: 'rtmp_custom',
      key,
      server,
    });
    if (!view.isDualOutputMode) {
      if (!this.settings) await this.loadUserSettings();
      return { horizontal: toTarget(this.settings!) };
    }
    const targets = await whenAllEnded(
      view.displaysToRestream.map(async display => [
        display,
        toTarget(await this.fetchUserSettings(getMode(display))),
      ]),
    );
    return Object.fromEntries(targets);
  }

  /** Replaces all that the relay holds. */
  async setupTargets(view: StreamInfoView = this.streamingService.views) {
    await whenAllEnded((await this.fetchTargets()).map(({ id }) => this.deleteTarget(id)));
    const targets = listRelayTargets(view.routes, view.isDualOutputMode);
    if (targets.length > 0) await this.createTargets(targets);
  }

  async fetchUserSettings(mode?: RelayMode) {
    const path = `user/settings${mode ? `?mode=${mode}` : ''}`;
    const settings = await this.request<RelayUserSettings>(path);
    hideInLog(required(settings?.streamKey, 'key for the relay'));
    return settings;
  }

  async setEnabled(enabled: boolean) {
    const before = this.state.enabled;
    this.SET_ENABLED(enabled);
    try {
      await this.request('user/settings', 'PUT', { enabled, ...relayOptions });
    } catch (failure) {
      this.SET_ENABLED(before);
      throw failure;
    }
  }

  fetchIngest() {
    return this.request<{ server: string }>('ingest');
  }

  fetchTargets() {
    return this.request<{ id: number }[]>('targets');
  }

  async deleteTarget(id: number) {
    await this.request(`targets/${id}`, 'DELETE').catch(failure => {
      if (!goneStatuses.includes(readFailure(failure).status ?? 0)) throw failure;
    });
  }

  /** A refusal throws the relay's own record of what is wrong. */
  createTargets(targets: RelayTarget[]) {
    const records = targets.map(target => ({
      ...target,
      ...relayOptions,
      enabled: true,
      label: `${target.platform} target`,
    }));
    return this.request('targets', 'POST', records).catch(failure => {
      throw readFailure(failure).result ?? failure;
    });
  }

  async checkStatus(): Promise<boolean> {
    const address = this.getAddress('util/status');
    const services = await fetchAnswer<{ name: string; status: boolean }[]>(address, {});
    const relay = services.find(({ name }) => name === 'restream');
    return required(relay, 'word of the relay').status;
  }

  get chatUrl() {
    return this.chat.address;
  }

  initChat() {
    this.chat.open();
  }

  mountChat(windowId: string) {
    this.chat.open().attach(windowId);
  }

  setChatBounds(position: Point, size: Point) {
    this.chat.setBounds({ ...position, width: size.x, height: size.y });
  }

  unmountChat(windowId: string) {
    this.chat.page?.detach(windowId);
    if (!this.state.enabled) this.deinitChat();
  }

  deinitChat() {
    this.chat.close();
  }

  refreshChat() {
    void this.chat.load();
  }

  private getAddress(path: string) {
    return this.urlService.getQuillmarchPage(`/api/v1/rst/${path}`);
  }

  private request<Answer>(path: string, method = 'GET', record?: object) {
    const headers = authorizedHeaders(this.userService.apiToken);
    if (record) headers.set('Content-Type', 'application/json');
    const body = record && JSON.stringify(record);
    return forThisAccount(fetchAnswer<Answer>(this.getAddress(path), { method, headers, body }));
  }

  @mutation()
  private SET_HAS_CHAT_FAILED(hasFailed: boolean) {
    this.state.hasChatFailed = hasFailed;
  }

  @mutation()
  private SET_ENABLED(enabled: boolean) {
    this.state.enabled = enabled;
  }
}
