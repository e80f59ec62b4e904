import { Subject, type Subscription } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import type { HostsService } from 'services/hosts';
import type { UserService } from 'services/user';
import type { SocketEvent, WebsocketService } from 'services/websocket';
import { isRecord } from 'util/records';
import { warnOfFailure } from 'util/requests';
import type { WidgetFields } from '../input-metadata';
import { requestWidgetApi, type WidgetRequest } from '../requests';
import { getWidgetApi, type WidgetApiSettings } from '../widget-apis';
import { addressOn, WidgetDefinitions, type WidgetType } from '../widgets-data';

/** With all that the server has sent: what the studio doesn't know goes back as it came. */
export type WidgetSettings = Record<string, unknown>;

export type CustomCode = Partial<Record<'html' | 'css' | 'js', string>>;

export interface WidgetData {
  settings: WidgetSettings;
  type?: WidgetType;
  custom_defaults?: CustomCode;
  [more: string]: unknown;
}

export type WidgetLoadingState = 'none' | 'pending' | 'success' | 'fail';

export interface WidgetSettingsState {
  loadingState: WidgetLoadingState;
  /** As the screens see them. */
  data: WidgetData | null;
  rawData: WidgetData | null;
  /** Saves that the socket has not echoed yet. */
  pendingRequests: number;
  staticConfig: { data?: { custom_code?: CustomCode } } | null;
}

export const WIDGET_INITIAL_STATE: WidgetSettingsState = {
  loadingState: 'none',
  data: null,
  rawData: null,
  pendingRequests: 0,
  staticConfig: null,
};

/** After that a save's echo counts as lost. */
const echoPatience = 5000;

/** The settings of one kind of widget, which lie in the user's account. The socket tells of each change. */
export abstract class WidgetSettingsService extends StatefulService<WidgetSettingsState> {
  static override initialState = WIDGET_INITIAL_STATE;

  @Inject() private hostsService!: HostsService;
  @Inject() protected userService!: UserService;
  @Inject() private websocketService!: WebsocketService;

  protected abstract readonly type: WidgetType;

  dataUpdated = new Subject<WidgetData>();
  /** By no save of this studio. With another alert profile all settings are others. */
  changedElsewhere = new Subject<'settings' | 'profile'>();
  lifecycle?: ReturnType<UserService['withLifecycle']>;

  private socketEvents?: Subscription;
  /** The settings of the last echo, applied or not. */
  private lastEcho?: WidgetSettings;
  private appliedEcho?: WidgetSettings;
  private savesUnderWay = 0;
  private echoTimer?: ReturnType<typeof setTimeout>;
  /** Of settings that may have changed while nobody could tell. Never rejects. */
  private renewal: Promise<void> = Promise.resolve();

  getApiSettings(): WidgetApiSettings {
    return getWidgetApi(this.type, this.getHost(), this.getWidgetToken() ?? '');
  }

  override init() {
    this.lifecycle = this.userService.withLifecycle({
      init: async () => this.subToWebsocket(),
      destroy: async () => this.forgetAccount(),
      context: this,
    });
    // A login that expires ends without a logout.
    this.userService.accountClosed.subscribe(() => this.forgetAccount());
  }

  subToWebsocket() {
    this.socketEvents?.unsubscribe();
    this.socketEvents = this.websocketService.socketEvent.subscribe(event =>
      this.onSocketEvent(event),
    );
    this.socketEvents.add(this.websocketService.back.subscribe(() => this.catchUp()));
  }

  /** Of several saves in a row only the last one's echo is applied. */
  onSettingsUpdatedHandler({ type, message }: SocketEvent) {
    if (!isRecord(message)) return console.warn(`The event "${type}" holds no settings`);
    if (this.state.pendingRequests === 0) this.changedElsewhere.next('settings');
    if (this.state.data) this.lastEcho = message;
    this.settleSave();
  }

  onWidgetThemeChange() {
    this.lastEcho = undefined;
    this.RESET_WIDGET_DATA();
  }

  async fetchData(): Promise<WidgetData> {
    await this.renewal;
    return this.state.data ?? this.loadData();
  }

  toggleCustomCode(enabled: boolean, settings: WidgetSettings, _variation?: { id: string }) {
    return this.saveSettings({ ...settings, custom_enabled: enabled });
  }

  async loadData(): Promise<WidgetData> {
    const isFirst = !this.state.data;
    const isCurrent = this.userService.watchAccount();
    const echoBefore = this.lastEcho;
    if (isFirst) this.SET_LOADING_STATE('pending');
    try {
      const [rawData, staticConfig] = await Promise.all([
        this.fetchRawData(),
        this.state.staticConfig ?? this.fetchStaticConfig(),
      ]);
      if (!isCurrent()) throw new Error('The user has logged out');
      this.SET_WIDGET_STATIC_CONFIG(staticConfig);
      // An echo that has overtaken the answer is the newer of the two.
      if (this.lastEcho === echoBefore) this.lastEcho = undefined;
      return this.publish({ ...rawData, settings: this.lastEcho ?? rawData.settings });
    } catch (failure) {
      if (isFirst && isCurrent() && !this.state.data) this.SET_LOADING_STATE('fail');
      throw failure;
    }
  }

  async refreshData() {
    this.dataUpdated.next(await this.loadData());
  }

  handleDataAfterFetch(rawData: WidgetData): WidgetData {
    const data = structuredClone(rawData);
    const defaults = this.state.staticConfig?.data?.custom_code;
    if (defaults) {
      data.custom_defaults = { ...defaults };
      for (const language of ['html', 'css', 'js'] as const) {
        if (defaults[language]) data.settings[`custom_${language}`] ||= defaults[language];
      }
    }
    data.type = this.type;
    return this.patchAfterFetch(data);
  }

  /** It gets a copy, which it may change. */
  patchAfterFetch(data: WidgetData): WidgetData {
    return data;
  }

  patchBeforeSend(settings: WidgetSettings): Record<string, unknown> {
    return settings;
  }

  /** The inputs of the kind's screen. */
  getMetadata(..._options: unknown[]): WidgetFields {
    return {};
  }

  /** They reach `data` with the socket's echo. */
  async saveSettings(settings: WidgetSettings): Promise<unknown> {
    return this.saveStoredSettings(this.patchBeforeSend(settings));
  }

  /** For who has them in the server's units and names. */
  async saveStoredSettings(body: WidgetSettings): Promise<unknown> {
    this.SET_PENDING_REQUESTS(this.state.pendingRequests + 1);
    this.savesUnderWay++;
    clearTimeout(this.echoTimer);
    try {
      return await this.request({
        url: this.getApiSettings().settingsSaveUrl,
        method: 'POST',
        body,
      });
    } catch (failure) {
      this.settleSave();
      throw failure;
    } finally {
      if (--this.savesUnderWay === 0 && this.state.pendingRequests > 0) {
        this.echoTimer = setTimeout(() => this.giveUpEchoes(), echoPatience);
      }
    }
  }

  request(request: WidgetRequest): Promise<unknown> {
    return requestWidgetApi(request, this.getHost(), this.getApiToken());
  }

  getHost() {
    return this.hostsService.quillmarch;
  }

  getWidgetToken() {
    return this.userService.widgetToken;
  }

  getApiToken() {
    return this.userService.apiToken;
  }

  /** For what the kind can do besides saving. The path lies below that of its settings. */
  protected post(path: string, body?: unknown) {
    return this.request({
      url: this.getApiSettings().settingsSaveUrl + path,
      method: 'POST',
      body,
    });
  }

  protected onSocketEvent(event: SocketEvent) {
    if (event.type === 'alertProfileChanged') {
      this.onWidgetThemeChange();
      this.changedElsewhere.next('profile');
    }
    if (event.type === this.getApiSettings().settingsUpdateEvent)
      this.onSettingsUpdatedHandler(event);
  }

  protected async fetchRawData(): Promise<WidgetData> {
    const answer = await this.request({ url: this.getApiSettings().dataFetchUrl });
    if (isRecord(answer) && isRecord(answer.settings)) return answer as WidgetData;
    throw new Error('The answer holds no settings');
  }

  protected publish(rawData: WidgetData): WidgetData {
    const data = this.handleDataAfterFetch(rawData);
    this.SET_WIDGET_DATA(data, rawData);
    if (this.state.loadingState !== 'success') this.SET_LOADING_STATE('success');
    this.dataUpdated.next(data);
    return data;
  }

  private async fetchStaticConfig() {
    const path = `/api/v5/widgets/static/config/${WidgetDefinitions[this.type].humanType}`;
    const answer = await this.request({ url: addressOn(this.getHost(), path) });
    return isRecord(answer) ? answer : {};
  }

  /** A save has been echoed or has failed. An echo while none is awaited is a change made elsewhere. */
  private settleSave() {
    const { pendingRequests, rawData } = this.state;
    if (pendingRequests > 0) this.SET_PENDING_REQUESTS(pendingRequests - 1);
    if (pendingRequests > 1) return;
    clearTimeout(this.echoTimer);
    if (!rawData || !this.lastEcho || this.lastEcho === this.appliedEcho) return;
    this.appliedEcho = this.lastEcho;
    try {
      this.publish({ ...rawData, settings: this.lastEcho });
    } catch (failure) {
      warnOfFailure(`${this.serviceName} can't read the new settings`, failure);
    }
  }

  private catchUp() {
    this.changedElsewhere.next('settings');
    this.renew(() => this.onWidgetThemeChange());
  }

  private giveUpEchoes() {
    this.SET_PENDING_REQUESTS(0);
    this.renew();
  }

  /** An editor would save the old ones over the new. */
  private renew(onFailure = () => {}) {
    if (!this.state.data) return;
    this.renewal = this.loadData().then(
      () => {},
      failure => {
        warnOfFailure(`${this.serviceName} is out of date`, failure);
        onFailure();
      },
    );
  }

  private forgetAccount() {
    this.socketEvents?.unsubscribe();
    clearTimeout(this.echoTimer);
    this.SET_PENDING_REQUESTS(0);
    this.onWidgetThemeChange();
  }

  @mutation()
  protected SET_PENDING_REQUESTS(pendingRequests: number) {
    this.state.pendingRequests = pendingRequests;
  }

  @mutation()
  protected SET_LOADING_STATE(loadingState: WidgetLoadingState) {
    this.state.loadingState = loadingState;
  }

  @mutation()
  protected SET_WIDGET_DATA(data: WidgetData, rawData: WidgetData) {
    this.state.data = data;
    this.state.rawData = rawData;
  }

  @mutation()
  protected SET_WIDGET_STATIC_CONFIG(staticConfig: WidgetSettingsState['staticConfig']) {
    this.state.staticConfig = staticConfig;
  }

  @mutation()
  protected RESET_WIDGET_DATA() {
    this.state.loadingState = 'none';
    this.state.data = null;
    this.state.rawData = null;
  }
}
