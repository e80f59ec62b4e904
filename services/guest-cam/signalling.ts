import type { Socket } from 'socket.io-client';
import { importSocketIOClient } from 'util/heavy-libraries';
import { isRecord } from 'util/records';
import { within } from 'util/time';
import { log, logError } from './log';
import { answerLimitMs, type WebRTCEvent } from './records';

interface SignallingListener {
  /** Also after each reconnection. */
  onConnect(): void;
  /** After a close by the server the socket doesn't come back by itself. */
  onDisconnect(isByServer: boolean): void;
  onWebRTC(event: WebRTCEvent): void;
}

/** The socket to the media server. After `close` its listener hears nothing. */
export class Signalling {
  private constructor(
    private readonly socket: Socket,
    listener: SignallingListener,
  ) {
    socket.on('connect', () => listener.onConnect());
    socket.on('connect_error', error => log('Connection Error', error));
    socket.on('connect_timeout', () => log('Connection Timeout'));
    socket.on('error', error => log('Socket Error', error));
    socket.on('disconnect', reason => {
      log('Socket Disconnected!', reason);
      listener.onDisconnect(reason === 'io server disconnect');
    });
    socket.on('webrtc', (event: unknown) => {
      if (isRecord(event) && isRecord(event.data)) listener.onWebRTC(event as never);
      else logError('Ignoring a malformed event');
    });
  }

  static async open(url: string, listener: SignallingListener) {
    const { io } = await importSocketIOClient();
    const socket = io(url, {
      transports: ['websocket'],
      reconnectionDelay: 5000,
      reconnectionDelayMax: 20_000,
      timeout: 5000,
      forceNew: true,
    });
    return new Signalling(socket, listener);
  }

  get id() {
    return this.socket.id;
  }

  /** Nothing is kept for a later connection, which would get it before it is authenticated. */
  async ask<Answer>(event: string, payload: object): Promise<Answer> {
    if (!this.socket.connected) throw new Error('The media server is not connected');
    return within(answerLimitMs, this.socket.emitWithAck(event, payload));
  }

  tellRoom(type: string, data: object) {
    if (this.socket.connected) this.socket.emit('message', { target: '*', type, data });
  }

  close() {
    this.socket.off().disconnect();
  }
}
