import {
  ExecuteInCurrentWindow,
  Inject,
  mutation,
  PersistentStatefulService,
  ViewHandler,
} from 'services/core';
import type { PageHoldsService } from 'services/page-holds';
import { isSealed } from 'services/secrets/sealing';
import type { ExternalApiService } from '../external-api';
import { getIPAddresses } from './addresses';
import { Clients } from './clients';
import type { Connection } from './connection';
import { defaultSettings, type TcpServerSettings, toFormData } from './settings';
import { createToken } from './token';
import { openTransports } from './transports';

class TcpServerViews extends ViewHandler<TcpServerSettings> {
  /** A stored one whose key was not found is none. */
  get token(): string {
    return isSealed(this.state.token) ? '' : this.state.token;
  }
}

/** Lets other programs control the studio: over TCP, a named pipe and websockets. */
export class TcpServerService extends PersistentStatefulService<TcpServerSettings> {
  static override defaultState = defaultSettings;
  static override secretFields = ['token'];

  @Inject() private externalApiService!: ExternalApiService;
  @Inject() private pageHoldsService!: PageHoldsService;

  private readonly clients = new Clients(() => this.views.token);
  /** Closes the servers, also those that are still being opened. */
  private listening: AbortController | undefined;
  /** New servers wait for those before them, which may be about to take their ports. */
  private opening = Promise.resolve();
  private isShutDown = false;

  override get views() {
    return new TcpServerViews(this.state);
  }

  override init() {
    super.init();
    this.externalApiService.serviceEvent.subscribe(event =>
      this.clients.onServiceEventHandler(event),
    );
  }

  /** With the settings of this moment. Does nothing while it listens. */
  listen() {
    if (this.listening || this.isShutDown) return;
    this.listening = new AbortController();
    const { signal } = this.listening;
    const settings = structuredClone(this.state);
    const accept = (connection: Connection, isAuthorized: boolean) =>
      this.clients.add(connection, isAuthorized);
    this.opening = this.opening
      .then(() => openTransports(settings, accept, signal))
      .catch(error => console.error('The settings of the control API are damaged:', error));
  }

  stopListening() {
    this.listening?.abort();
    this.listening = undefined;
    this.clients.disconnectAll();
  }

  /** For as long as the page with that hold is shown. */
  suspend(holdId: string) {
    if (!this.pageHoldsService.isHeld(holdId)) return;
    this.stopListening();
    this.pageHoldsService.add(holdId, () => this.listen());
  }

  /** For good: the windows that close afterwards don't bring the servers back. */
  shutdown() {
    this.isShutDown = true;
    this.stopListening();
  }

  /** Until they are handled again, requests are answered with "busy". */
  stopRequestsHandling(stopEventsToo = true) {
    this.clients.isRequestsHandlingStopped = true;
    this.clients.isEventsSendingStopped = stopEventsToo;
  }

  startRequestsHandling() {
    this.clients.isRequestsHandlingStopped = false;
    this.clients.isEventsSendingStopped = false;
  }

  /** A group of the patch replaces the whole group. The servers follow at the next `listen`. */
  setSettings(patch: Partial<TcpServerSettings>) {
    if (patch.websockets?.allowRemote && !this.views.token) this.generateToken();
    this.SET_SETTINGS(patch);
  }

  getSettings(): TcpServerSettings {
    return this.state;
  }

  getDefaultSettings(): TcpServerSettings {
    return structuredClone(defaultSettings);
  }

  generateToken(): string {
    const token = createToken();
    this.setSettings({ token });
    return token;
  }

  enableWebsoketsRemoteConnections() {
    this.restartWith({ ...defaultSettings.websockets, enabled: true, allowRemote: true });
  }

  disableWebsocketsRemoteConnections() {
    this.restartWith({ ...defaultSettings.websockets });
  }

  get websocketRemoteConnectionEnabled(): boolean {
    const { enabled, allowRemote } = this.state.websockets;
    return enabled && allowRemote;
  }

  @ExecuteInCurrentWindow()
  getApiSettingsFormData() {
    return toFormData(this.state);
  }

  getIPAddresses() {
    return getIPAddresses();
  }

  private restartWith(websockets: TcpServerSettings['websockets']) {
    this.stopListening();
    this.setSettings({ websockets });
    this.listen();
  }

  @mutation()
  private SET_SETTINGS(patch: Partial<TcpServerSettings>) {
    Object.assign(this.state, patch);
  }
}
