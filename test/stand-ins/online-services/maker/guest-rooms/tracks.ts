/*
 * Passes media from one sender to many receivers without decoding it. A packet enters through
 * `IncomingTrack.take`, is offered to each `OutgoingTrack` in `copies`, and leaves through that
 * copy's `Wire` if it belongs to the layer the copy follows. Sender reports take the same way. An
 * outgoing track enters itself into `copies` when it is made and must be closed to leave them. An
 * entry in `layers` has to exist before packets or reports of that layer are taken.
 */
import { randomInt, randomUUID } from 'node:crypto';

export type Kind = 'audio' | 'video';

export interface MediaPacket {
  sequenceNumber: number;
  timestamp: number;
  marker: boolean;
  payload: Buffer;
}

/** When a timestamp of a stream was, by the sender's clock. Receivers bring sound and picture together by it. */
export interface SenderReport {
  ntpTime: bigint;
  timestamp: number;
}

/** One of the sizes in which a track comes. */
interface Layer {
  askForKeyFrame(): void;
  /**
   * In milliseconds; 0 until the first packet with content, so that the layer does not count as
   * alive.
   */
  lastSeen: number;
  report?: SenderReport;
}

const rtcpFeedback = [{ type: 'nack', parameter: 'pli' }, { type: 'goog-remb' }];
export const codecs = {
  audio: { mimeType: 'audio/opus', clockRate: 48_000, channels: 2, payloadType: 100 },
  video: { mimeType: 'video/VP8', clockRate: 90_000, payloadType: 101, rtcpFeedback },
};

export const midExtension = { uri: 'urn:ietf:params:rtp-hdrext:sdes:mid', id: 1 };
export const layerExtension = { uri: 'urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id', id: 2 };

export const rtpCapabilities = {
  codecs: Object.entries(codecs).map(([kind, { payloadType, ...codec }]) => ({
    ...codec,
    kind,
    preferredPayloadType: payloadType,
  })),
  headerExtensions: [
    { kind: 'audio', uri: midExtension.uri, preferredId: midExtension.id },
    { kind: 'video', uri: midExtension.uri, preferredId: midExtension.id },
    { kind: 'video', uri: layerExtension.uri, preferredId: layerExtension.id },
  ],
};

/** A sender that is short of time or of room leaves out its larger layers. */
const layerLostAfterMs = 1000;
/**
 * The least time between two requests of one outgoing track.
 */
const keyFramePauseMs = 300;

/** A track as it arrives. */
export class IncomingTrack {
  readonly id = randomUUID();
  readonly layers: Layer[] = [];
  readonly copies = new Set<OutgoingTrack>();

  constructor(readonly kind: Kind) {}

  take(layer: number, packet: MediaPacket) {
    // Empty packets are padding and do not show that the layer still carries a picture.
    if (packet.payload.length > 0) this.layers[layer].lastSeen = Date.now();
    for (const copy of this.copies) copy.offer(layer, packet);
  }

  takeReport(layer: number, report: SenderReport) {
    // Stored first, because the copies read it from here, and again later when they change layers.
    this.layers[layer].report = report;
    for (const copy of this.copies) copy.offerReport(layer);
  }

  bestLayerUpTo(limit: number) {
    const isAlive = (layer?: Layer) => layer && Date.now() - layer.lastSeen < layerLostAfterMs;
    // If layers 0 and 1 were seen just now and layer 2 was last seen 1500 ms ago, a limit of 2
    // gives 1. Layers that have not arrived are holes, visited as undefined; if none is alive, the
    // result is -1.
    return this.layers.findLastIndex((layer, index) => index <= limit && isAlive(layer));
  }
}

export interface Wire {
  sendMedia(track: OutgoingTrack, packet: MediaPacket): void;
  sendReport(track: OutgoingTrack, report: SenderReport): void;
}

/** A track on its way to one receiver: one layer at a time, numbered as if it had always been that. */
export class OutgoingTrack {
  readonly id = randomUUID();
  readonly ssrc = randomInt(1, 2 ** 31);
  preferredLayer = 2;
  /**
   * -1 matches no packet, so nothing is sent before the first `switchTo`.
   */
  private layer = -1;
  /**
   * What is added to the numbers of the current layer to get those sent.
   */
  private shift = { sequenceNumber: 0, timestamp: 0 };
  private last = { sequenceNumber: 0, timestamp: 0, time: Date.now() };
  private askedAt = 0;

  constructor(
    readonly source: IncomingTrack,
    readonly mid: string,
    public isPaused: boolean,
    private readonly wire: Wire,
  ) {
    source.copies.add(this);
  }

  offer(layer: number, packet: MediaPacket) {
    if (this.isPaused) return;
    const { kind } = this.source;
    if (packet.payload.length === 0) {
      // Padding is left out, and leaves no gap.
      if (layer === this.layer) this.shift.sequenceNumber--;
      return;
    }
    // This has to precede the test for a key frame, which expects a descriptor of one byte.
    const payload = kind === 'video' ? withoutPictureNumbers(packet.payload) : packet.payload;
    // The old layer goes on until the better one brings a key frame, since a picture cannot be
    // decoded from the middle. Sound can change at any packet.
    if (layer !== this.layer && layer === this.source.bestLayerUpTo(this.preferredLayer)) {
      if (kind === 'audio' || beginsKeyFrame(payload)) this.switchTo(layer, packet);
      else this.askForKeyFrame(layer);
    }
    if (layer !== this.layer) return;
    // Sequence numbers have 16 bits and timestamps 32. The masks wrap them round, also when the
    // shift makes them negative: -1 becomes 65535.
    const sequenceNumber = (packet.sequenceNumber + this.shift.sequenceNumber) & 0xffff;
    const timestamp = (packet.timestamp + this.shift.timestamp) >>> 0;
    this.last = { sequenceNumber, timestamp, time: Date.now() };
    this.wire.sendMedia(this, { sequenceNumber, timestamp, marker: packet.marker, payload });
  }

  offerReport(layer: number) {
    const report = layer === this.layer && this.source.layers[layer].report;
    if (!report) return;
    const timestamp = (report.timestamp + this.shift.timestamp) >>> 0;
    this.wire.sendReport(this, { ...report, timestamp });
  }

  askForKeyFrame(layer = this.layer) {
    if (Date.now() - this.askedAt < keyFramePauseMs) return;
    this.askedAt = Date.now();
    // Before the first switch the default layer is -1, which has no entry, so nobody is asked.
    this.source.layers[layer]?.askForKeyFrame();
  }

  close() {
    this.source.copies.delete(this);
  }

  private switchTo(layer: number, { sequenceNumber, timestamp }: MediaPacket) {
    const { last, source } = this;
    // The time since the last packet in ticks of the codec: 99 ms of video count as 100 and give
    // 9000. The extra millisecond makes the timestamp advance even within the same one.
    const passed = ((Date.now() - last.time + 1) * codecs[source.kind].clockRate) / 1000;
    this.layer = layer;
    // With 40 sent last and 1000 arriving, the shift is -959, and `offer` sends this packet as 41.
    this.shift = {
      sequenceNumber: last.sequenceNumber + 1 - sequenceNumber,
      timestamp: last.timestamp + passed - timestamp,
    };
    // After the layer and the shift, as it uses both. The receiver thus need not wait for the next
    // report to match the new timestamps to the clock.
    this.offerReport(layer);
  }
}

/** Each layer of VP8 counts its pictures by itself. Without those numbers a change of layer is no jump. */
function withoutPictureNumbers(payload: Buffer): Buffer {
  const [first, has] = payload;
  if (!(first & 0x80)) return payload;
  let length = 2;
  // The optional fields of the descriptor: a picture number of one or two bytes, told by its own
  // top bit, then one byte for 0x40 and one for either bit of 0x30.
  if (has & 0x80) length += payload[length] & 0x80 ? 2 : 1;
  if (has & 0x40) length++;
  if (has & 0x30) length++;
  // With 0x90, 0x80 and a number of two bytes, `length` is 4: the four bytes shrink to 0x10, and
  // the picture data follows unchanged.
  return Buffer.concat([Buffer.of(first & 0x7f), payload.subarray(length)]);
}

/**
 * The descriptor must mark the start of partition 0, where the frame's header lies. Its lowest bit
 * is 0 in a key frame.
 */
const beginsKeyFrame = ([descriptor, head]: Buffer) => (descriptor & 0x17) === 0x10 && !(head & 1);
