/*
 * Keeps a socket to a relay open for a logged-in user who has enabled the feature, and carries out
 * the requests that phones send over it. An incoming line is parsed, validated and executed by the
 * external API, and its formatted response goes back through the message's acknowledgement
 * callback; service events travel the other way as messages of their own. The device list follows
 * what the relay reports and is emptied when the connection ends. The enabled flag is kept apart
 * from the connection, so a logout closes the line without switching the feature off.
 */
import { hostname } from 'node:os';
import { InitAfter, Inject, Service } from 'services/core';
import type { UrlService } from 'services/hosts';
import { hideInLog } from 'services/secrets/hide-in-log';
import type { UserService } from 'services/user';
import type { Socket } from 'socket.io-client';
import { LastingSocket } from 'util/lasting-socket';
import { raiseUncaught } from 'util/raise-uncaught';
import { authorizedHeaders, jfetch, warnOfFailure } from 'util/requests';
import type { ExternalApiService } from '../external-api';
import type { JsonrpcService } from '../jsonrpc';
import { notJson, parseRequest, validateRequest } from '../outside-requests';
import { type Device, RemoteControlEphemeralState, RemoteControlPersistentState } from './records';

interface RelayConfiguration {
  success?: boolean;
  data: { url: string; token: string };
}

/**
 * No answer, null and an object without `error` all count as success.
 */
type Acknowledgement = { error?: unknown } | null | undefined;

const warn = (failure: unknown) => warnOfFailure("The controller app can't connect", failure);

/**
 * Checks the one field that the list is keyed by. The other two may be missing, since
 * `setConnectedDevices` turns them into text.
 */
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

  private readonly line = new LastingSocket({
    getAccess: signal => this.getAccess(signal),
    listen: socket => this.listen(socket),
    onFailure: warn,
  });

  override init() {
    // Nobody awaits this call, so a failure has to be caught here. The flag decides: a user who
    // never switched the feature on gets no connection by logging in.
    this.userService.userLogin.subscribe(() => {
      if (this.state.enabled) this.createQuillmarchRemoteConnection().catch(warn);
    });
    // Uses `close` and not `disconnect`, which would clear the flag and keep the next login from
    // connecting again.
    this.userService.accountClosed.subscribe(() => this.close());
    this.externalApiService.serviceEvent.subscribe(event => this.sendMessage(event));
  }

  /** Switches the feature on, which it stays when the relay can't be reached. */
  async createQuillmarchRemoteConnection() {
    // Without a login nothing changes, not even the flag.
    if (!this.userService.isLoggedIn) return;
    this.setEnableRemoteConnection(true);
    this.setConnectedDevices([]);
    await this.line.open();
  }

  /** Switches the feature off. */
  disconnect() {
    this.setEnableRemoteConnection(false);
    this.close();
  }

  disconnectDevice(socketId: string) {
    // The device leaves the list only once the relay has confirmed without an error. Without a
    // socket the call does nothing.
    this.line.socket?.emit('disconnectDevice', { socketId }, (answer: Acknowledgement) => {
      if (!answer?.error) this.removeConnectedDevice(socketId);
    });
  }

  private async getAccess(signal: AbortSignal) {
    // A host name may hold characters with a meaning in a query: "My PC" is sent as "My%20PC".
    const address = this.urlService.getQuillmarchApi(
      `modules/mobile-remote-io/config?device_name=${encodeURIComponent(hostname())}`,
    );
    const headers = authorizedHeaders(this.userService.apiToken);
    const { success, data } = await jfetch<RelayConfiguration>(address, { headers, signal });
    // Only a literal true grants access; an answer that lacks `success` counts as a refusal.
    if (success !== true) return undefined;
    hideInLog(data.token);
    return { address: data.url, token: data.token };
  }

  private listen(socket: Socket) {
    // The answer replaces the whole list, while the two device events below change one entry at a
    // time. An answer that is no array leaves the list as it was.
    socket.emit('getDevices', {}, (devices: unknown) => {
      if (Array.isArray(devices)) this.setConnectedDevices(devices.filter(isDevice));
    });
    socket.on('message', (message: unknown, acknowledge: unknown) =>
      this.requestHandler(String(message), line => {
        // A sender that wants no acknowledgement still has its request carried out; the response
        // is then dropped.
        if (typeof acknowledge === 'function') acknowledge(line);
      }),
    );
    socket.on('deviceConnected', (device: unknown) => {
      const { devices } = this.connectedDevices;
      // A device may be in the `getDevices` answer and be announced as well, and must not be
      // listed twice.
      if (!isDevice(device) || devices.some(({ socketId }) => socketId === device.socketId)) return;
      this.setConnectedDevices([...devices, device]);
    });
    socket.on('deviceDisconnected', (device: unknown) => {
      if (isDevice(device)) this.removeConnectedDevice(device.socketId);
    });
    socket.on('connect_error', warn);
    socket.on('error', raiseUncaught);
    socket.on('disconnect', () => this.setConnectedDevices([]));
  }

  private close() {
    this.line.close();
    this.setConnectedDevices([]);
  }

  /** Only the first line of a message counts. */
  private requestHandler(message: string, answer: (line: string) => void) {
    const api = this.externalApiService;
    // The limit of 1 drops everything after the first newline: "a\nb" gives "a". An empty message
    // gives an empty line, which is answered with an empty text and not treated as bad JSON.
    const [line] = message.split('\n', 1);
    if (!line) return answer('');
    const request = parseRequest(line);
    // The answer has to go out first, because `disconnect` closes the line it travels on. The JSON
    // text `null` ends here too, since it parses to null.
    if (request === null) {
      answer(api.formatResponse(this.jsonrpcService.createError(null, notJson)));
      return this.disconnect();
    }
    const fault = validateRequest(request);
    // Execution reads the resource out of `params`, so a request gets there only after validation
    // has found both.
    const response = fault
      ? this.jsonrpcService.createError(request, fault)
      : api.executeServiceRequest(request);
    answer(api.formatResponse(response));
  }

  private sendMessage(event: object) {
    const { socket } = this.line;
    // One that has failed would keep them all for later.
    if (!socket?.connected) return;
    // An event that can't be formatted or sent is lost alone; the error doesn't reach the stream
    // that delivered it.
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
    // Makes plain copies with just the fields of the schema, a missing name becoming an empty
    // text. On a removal the input is the stored objects themselves, so the copies must exist
    // before the write replaces the list.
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
