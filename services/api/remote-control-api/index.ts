import { hostname } from 'node:os';
import { InitAfter, Inject, Service } from 'services/core';
import type { UrlService } from 'services/hosts';
import { hideInLog } from 'services/secrets/hide-in-log';
import type { UserService } from 'services/user';
import type { Socket } from 'socket.io-client';
import { importSocketIOClient } from 'util/heavy-libraries';
import { raiseUncaught } from 'util/raise-uncaught';
import { authorizedHeaders, jfetch, warnOfFailure } from 'util/requests';
import { sleep } from 'util/time';
import type { ExternalApiService } from '../external-api';
import type { JsonrpcService } from '../jsonrpc';
import { notJson, parseRequest, validateRequest } from '../outside-requests';
import { type Device, RemoteControlEphemeralState, RemoteControlPersistentState } from './records';

interface RelayConfiguration {
  success?: boolean;
  data: { url: string; token: string };
}

type Acknowledgement = { error?: unknown } | null | undefined;

/** A relay that drops every connection is not asked more often than this. */
const leastTimeBetweenConnections = 1000;

const warn = (failure: unknown) => warnOfFailure("The controller app can't connect", failure);

const isDevice = (value: unknown): value is Device =>
  typeof (value as Partial<Device> | null)?.socketId === 'string';

/** Lets the controller app on a phone drive the studio, through the maker's relay. */
@InitAfter('UserService')
export class RemoteControlService extends Service {
  @Inject() private externalApiService!: ExternalApiService;
  @Inject() private jsonrpcService!: JsonrpcService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  state = RemoteControlPersistentState.inject();
  connectedDevices = RemoteControlEphemeralState.inject();

  private socket: Socket | undefined;
  /** Ends the connection, also one that is still being made. */
  private connection: AbortController | undefined;

  override init() {
    this.userService.userLogin.subscribe(() => {
      if (this.state.enabled) this.createQuillmarchRemoteConnection().catch(warn);
    });
    this.userService.accountClosed.subscribe(() => this.close());
    this.externalApiService.serviceEvent.subscribe(event => this.sendMessage(event));
  }

  /** Switches the feature on, which it stays when the relay can't be reached. */
  async createQuillmarchRemoteConnection() {
    if (!this.userService.isLoggedIn) return;
    this.setEnableRemoteConnection(true);
    this.close();
    this.connection = new AbortController();
    const { signal } = this.connection;
    await this.connect(signal).catch(failure => {
      if (!signal.aborted) throw failure;
    });
  }

  /** Switches the feature off. */
  disconnect() {
    this.setEnableRemoteConnection(false);
    this.close();
  }

  disconnectDevice(socketId: string) {
    this.socket?.emit('disconnectDevice', { socketId }, (answer: Acknowledgement) => {
      if (!answer?.error) this.removeConnectedDevice(socketId);
    });
  }

  private async connect(signal: AbortSignal) {
    const address = this.urlService.getQuillmarchApi(
      `modules/mobile-remote-io/config?device_name=${encodeURIComponent(hostname())}`,
    );
    const headers = authorizedHeaders(this.userService.apiToken);
    const [{ io }, { success, data }] = await Promise.all([
      importSocketIOClient(),
      jfetch<RelayConfiguration>(address, { headers, signal }),
    ]);
    if (signal.aborted || success !== true) return;
    hideInLog(data.token);

    const socket = io(data.url, {
      query: { token: data.token },
      transports: ['websocket'],
      reconnection: false,
      forceNew: true,
    });
    socket.emit('getDevices', {}, (devices: unknown) => {
      if (Array.isArray(devices)) this.setConnectedDevices(devices.filter(isDevice));
    });
    this.socket = socket;
    this.listen(socket, signal);
  }

  private listen(socket: Socket, signal: AbortSignal) {
    const mayReconnect = sleep(leastTimeBetweenConnections);
    socket.on('message', (message: unknown, acknowledge: unknown) =>
      this.requestHandler(String(message), line => {
        if (typeof acknowledge === 'function') acknowledge(line);
      }),
    );
    socket.on('deviceConnected', (device: unknown) => {
      const { devices } = this.connectedDevices;
      if (!isDevice(device) || devices.some(({ socketId }) => socketId === device.socketId)) return;
      this.setConnectedDevices([...devices, device]);
    });
    socket.on('deviceDisconnected', (device: unknown) => {
      if (isDevice(device)) this.removeConnectedDevice(device.socketId);
    });
    socket.on('connect_error', warn);
    socket.on('error', raiseUncaught);
    socket.on('disconnect', async () => {
      await mayReconnect;
      if (!signal.aborted) this.createQuillmarchRemoteConnection().catch(warn);
    });
  }

  private close() {
    this.connection?.abort();
    // What has arrived already would still be told.
    this.socket?.off().disconnect();
    this.socket = undefined;
    this.setConnectedDevices([]);
  }

  /** Only the first line of a message counts. */
  private requestHandler(message: string, answer: (line: string) => void) {
    const api = this.externalApiService;
    const [line] = message.split('\n', 1);
    if (!line) return answer('');
    const request = parseRequest(line);
    if (request === null) {
      answer(api.formatResponse(this.jsonrpcService.createError(null, notJson)));
      return this.disconnect();
    }
    const fault = validateRequest(request);
    const response = fault
      ? this.jsonrpcService.createError(request, fault)
      : api.executeServiceRequest(request);
    answer(api.formatResponse(response));
  }

  private sendMessage(event: object) {
    const { socket } = this;
    // One that has failed would keep them all for later.
    if (!socket?.connected) return;
    try {
      socket.emit(
        'message',
        this.externalApiService.formatEvent(event),
        (answer: Acknowledgement) => {
          if (answer?.error) raiseUncaught(answer.error);
        },
      );
    } catch (error) {
      console.error('Unable to send message', error);
    }
  }

  private setEnableRemoteConnection(enabled: boolean) {
    this.state.db.write(() => {
      this.state.enabled = enabled;
    });
  }

  /** The relay lists the studio too. */
  private setConnectedDevices(devices: Device[]) {
    const others = devices
      .filter(({ deviceName }) => deviceName !== hostname())
      .map(({ socketId, deviceName, clientType }) => ({
        socketId,
        deviceName: String(deviceName ?? ''),
        clientType: String(clientType ?? ''),
      }));
    this.connectedDevices.db.write(() => {
      this.connectedDevices.devices = others;
    });
  }

  private removeConnectedDevice(socketId: string) {
    const { devices } = this.connectedDevices;
    this.setConnectedDevices(devices.filter(device => device.socketId !== socketId));
  }
}
