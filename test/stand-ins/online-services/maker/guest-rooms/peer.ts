/*
 * Carries out the signalling requests of one connected peer. To send, it calls `createProducer`,
 * `connectSendTransport` and then `addProducerTrack` for each track; the last of these hands the
 * stream to the room, which announces it. To receive, it calls `createConsumer`,
 * `connectReceiveTransport` and `getConsumerTrack`, whose results come as `webrtc` events rather
 * than as return values. A failed demand or a refusal is thrown, and the caller turns it into the
 * answer.
 */
import type { Socket } from 'socket.io';
import { demand, Refusal } from '../../replies';
import type { IncomingTrack, Kind } from './tracks';
import type { RtpParameters, Transport } from './transport';

/** What one peer sends under one id. */
export interface Stream {
  socketId: string;
  streamId: string;
  type: string;
  name: string;
  /**
   * The number promised at the start; `tracks` grows towards it.
   */
  trackCount: number;
  tracks: IncomingTrack[];
}

/** What a peer needs of the room. */
export interface Room {
  /** Those that have all their tracks. */
  streams: Map<string, Stream>;
  open(stream: Stream): void;
  close(streamId: string): void;
  openTransport(): Promise<Transport>;
}

/** The members of all requests; each has some of them. */
interface Fields {
  streamId: string;
  type: string;
  name: string;
  tracks: number;
  kind: Kind;
  rtpParameters: RtpParameters;
  producerTransportId: string;
  consumerTransportId: string;
  transportId: string;
  dtlsParameters: object;
  producerId: string;
  consumerId: string;
  rtpCapabilities: object;
  paused: boolean;
  preferredLayers: { spatialLayer: number };
}

/** A studio in the room, with one transport each way. Its methods are the types of its requests. */
export class PeerRequests {
  /**
   * The peer's own streams, also those that still lack tracks. A complete one is the same object
   * here and in the room.
   */
  private readonly streams = new Map<string, Stream>();
  private sender?: Transport;
  private receiver?: Promise<Transport>;

  constructor(
    private readonly socket: Socket,
    private readonly room: Room,
  ) {}

  async createProducer({ streamId, type, name, tracks }: Fields) {
    demand(streamId && name && tracks > 0, 'a stream id, a name and a number of tracks');
    demand(type === 'stream' || type === 'screenshare', 'a type of stream');
    // Must be read before the stream is added. A peer that has closed all its streams and starts
    // again gets a new transport, while a second stream beside the first shares the existing one.
    const isFirst = this.streams.size === 0;
    const stream = { socketId: this.socket.id, streamId, type, name, trackCount: tracks };
    this.streams.set(streamId, { ...stream, tracks: [] });
    if (isFirst || !this.sender) this.sender = await this.room.openTransport();
    return this.sender.parameters;
  }

  connectSendTransport({ transportId, dtlsParameters }: Fields) {
    // Nothing is left to do but check, since the transport answers the handshake on its own
    // socket.
    demand(transportId === this.sender?.id && dtlsParameters, 'the send transport and its DTLS');
  }

  addProducerTrack({ streamId, producerTransportId, kind, rtpParameters }: Fields) {
    demand(this.sender && producerTransportId === this.sender.id, 'the id of the send transport');
    const stream = this.streams.get(streamId);
    if (!stream) throw new Refusal(404, 'There is no such stream');
    const track = this.sender.produce(kind, rtpParameters);
    // `push` returns the new length. With a `trackCount` of 2, the first track gives 1 and the
    // second 2, which opens the stream, once.
    if (stream.tracks.push(track) === stream.trackCount) this.room.open(stream);
    return { id: track.id };
  }

  closeProducerTrack({ streamId }: Fields) {
    // One request ends the whole stream, whichever track it was about. An unknown id is passed
    // over in silence.
    if (this.streams.delete(streamId)) this.room.close(streamId);
  }

  async createConsumer({ streamId }: Fields) {
    // The promise is stored before anything is awaited, so requests that come in meanwhile share
    // one transport.
    this.receiver ??= this.room.openTransport();
    this.tell('consumerCreated', { ...(await this.receiver).parameters, streamId });
  }

  async connectReceiveTransport({ transportId, dtlsParameters }: Fields) {
    await this.findReceiver(transportId);
    demand(dtlsParameters, 'the parameters of DTLS');
  }

  async getConsumerTrack({ streamId, producerId, paused, ...fields }: Fields) {
    demand(fields.rtpCapabilities, 'the capabilities of the receiver');
    const receiver = await this.findReceiver(fields.consumerTransportId);
    // Searched in the room and not among the peer's own streams, so only complete streams can be
    // received.
    const source = this.room.streams.get(streamId)?.tracks.find(({ id }) => id === producerId);
    if (!source) throw new Refusal(404, 'There is no such track');
    // The stream's id serves as the group, which keeps its sound and picture in step.
    const { track, rtpParameters } = receiver.consume(source, streamId, paused);
    const { kind } = source;
    this.tell('consumerTrack', { id: track.id, producerId, kind, paused, rtpParameters });
  }

  async resumeConsumerTrack({ consumerId }: Fields) {
    (await this.findConsumer(consumerId)).isPaused = false;
  }

  async setConsumerPreferredLayers({ consumerId, preferredLayers }: Fields) {
    // Takes effect with a later packet: `offer` compares the layers anew each time.
    (await this.findConsumer(consumerId)).preferredLayer = preferredLayers.spatialLayer;
  }

  private async findReceiver(id: string) {
    // Undefined if `createConsumer` has not been called, and then the demand fails.
    const receiver = await this.receiver;
    demand(receiver && receiver.id === id, 'the id of the receive transport');
    return receiver;
  }

  private async findConsumer(id: string) {
    const track = (await this.receiver)?.findOutgoing(id);
    demand(track, 'the id of a consumer');
    return track;
  }

  private tell(type: string, data: object) {
    this.socket.emit('webrtc', { type, data });
  }
}
