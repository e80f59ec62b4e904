import type { EngineTime, MixedBlock } from 'engine/process/parts';
import type { AudioTrackSettings, EncoderSettings, RenderingMode } from 'engine/protocol';
import { Encoder } from './encoder';
import { EncoderProcess, type EncoderProcessEvents } from './encoder-process';
import { Feed, type FeedEvents } from './feed';
import { Interleaver } from './interleaver';
import type { LentPicture } from './lent-picture';
import type { PacketFormat } from './packets';
import { code } from './signals';
import type { Needs } from './thread-messages';

interface FeedRequest {
  context: number;
  /** Whose picture it shows, where stream and recording are rendered apart. */
  picture: 'stream' | 'recording';
  /** Outputs of one canvas that name the same encoder share it, unless its settings have changed since. */
  encoderOf: 'stream' | 'recording';
  video: EncoderSettings;
  sound: AudioTrackSettings[];
}

export interface RunningFeed {
  /** Complete before the first packet. */
  readonly format: PacketFormat;
  /** Ends once the packets have reached that time, or else the present; `onEnd` follows. */
  stop(until?: EngineTime): void;
}

interface Joined {
  interleaver: Interleaver;
  picture: FeedRequest['picture'];
  /** Sound tracks that are encoded for this output alone. */
  ownTracks: Set<number>;
}

interface SharedEncoder {
  context: number;
  encoderOf: FeedRequest['encoderOf'];
  encoder: Encoder;
  /** Everyone who gets its packets, also those who only wait for their last ones. */
  feeds: Map<Feed, Joined>;
  /** Those who want more than what has gone in. */
  users: Set<Feed>;
  /** What it encodes: while a stream gets its packets, only what that may show. */
  picture: FeedRequest['picture'];
}

/** All encoders. Each works for every output that can share it, and ends with the last one. */
export class Encoders {
  readonly encodedFrames = new Map<number, number>();
  readonly skippedFrames = new Map<number, number>();

  private shared: SharedEncoder[] = [];
  private soundOnly = new Map<SoundEncoder, FeedRequest['picture']>();
  private renderedApart = false;

  constructor(
    private onNeeds: (needs: Needs) => void,
    private warn: (message: string) => void,
  ) {}

  /** Stream and recording show pictures of their own. */
  renderApart(apart: boolean) {
    this.renderedApart = apart;
    this.tellNeeds();
  }

  writePicture(picture: LentPicture) {
    const { contextId } = picture.context;
    for (const shared of this.shared) {
      if (shared.users.size === 0 || shared.context !== contextId) continue;
      if (this.modeOf(shared) !== picture.mode) continue;
      const isTaken = shared.encoder.writePicture(picture);
      if (isTaken === null) continue;
      const counter = isTaken ? this.encodedFrames : this.skippedFrames;
      counter.set(contextId, (counter.get(contextId) ?? 0) + 1);
    }
  }

  writeSound(block: MixedBlock) {
    const blocks = {
      stream: block,
      recording: { ...block, tracks: block.recordingTracks ?? block.tracks },
    };
    for (const shared of this.shared) shared.encoder.writeSound(blocks[shared.picture]);
    for (const [encoder, picture] of this.soundOnly) encoder.writeSound(blocks[picture]);
  }

  join(request: FeedRequest, events: FeedEvents): RunningFeed {
    const running = this.shared.find(shared => this.canShare(shared, request));
    const shared = running ?? this.start(request);
    const tracks = request.sound.map(({ track }) => track);
    const missing = request.sound.filter(
      ({ track, bitrate }) =>
        !shared.encoder.sound.some(known => known.track === track && known.bitrate === bitrate),
    );

    const feed = new Feed(tracks, events, () => {
      shared.feeds.delete(feed);
      extra?.finish(0);
      this.leave(shared, feed);
    });
    const interleaver = new Interleaver(
      missing.length > 0 ? 2 : 1,
      packet => feed.take(packet),
      () => feed.end(null),
    );
    // an encoder keeps its sound tracks, so those that came or changed too late are encoded beside it
    const extra =
      missing.length > 0
        ? this.encodeSound({ ...request, sound: missing }, feed, interleaver)
        : null;
    const ownTracks = new Set(missing.map(({ track }) => track));
    shared.feeds.set(feed, { interleaver, picture: request.picture, ownTracks });
    shared.users.add(feed);
    this.choosePicture(shared);

    const begin = running?.encoder.nextKeyframe(performance.now());
    if (begin) feed.startAt(begin);

    return {
      get format() {
        const { format } = shared.encoder;
        const configurations = [...format.configurations, ...(extra?.configurations ?? [])];
        return { ...format, configurations: new Map(configurations) };
      },
      stop: (until = performance.now()) => {
        feed.finish(until);
        // the last pictures can be a little later
        extra?.finish(until + 500);
        this.leave(shared, feed, until);
      },
    };
  }

  private modeOf(shared: SharedEncoder): RenderingMode {
    return this.renderedApart ? shared.picture : 'program';
  }

  private tellNeeds() {
    const taking = this.shared.filter(({ users }) => users.size > 0);
    this.onNeeds({
      pictures: taking.map(shared => ({
        contextId: shared.context,
        mode: this.modeOf(shared),
        hasBegun: shared.encoder.started,
      })),
      sound: this.shared.length + this.soundOnly.size > 0,
    });
  }

  private canShare(shared: SharedEncoder, request: FeedRequest) {
    return (
      shared.users.size > 0 &&
      shared.context === request.context &&
      shared.encoderOf === request.encoderOf &&
      shared.encoder.suits(request.video) &&
      (!this.renderedApart || shared.picture === request.picture)
    );
  }

  private choosePicture(shared: SharedEncoder) {
    const isStreamed = [...shared.feeds.values()].some(({ picture }) => picture === 'stream');
    shared.picture = isStreamed ? 'stream' : 'recording';
    this.tellNeeds();
  }

  private start(request: FeedRequest): SharedEncoder {
    const shared: SharedEncoder = {
      context: request.context,
      encoderOf: request.encoderOf,
      feeds: new Map(),
      users: new Set(),
      picture: request.picture,
      encoder: new Encoder(request.video, request.sound, {
        onStart: time => {
          for (const feed of shared.feeds.keys()) feed.startAt(time);
          this.tellNeeds();
        },
        onPacket: packet => {
          for (const { interleaver, ownTracks } of shared.feeds.values()) {
            if (!ownTracks.has(packet.track)) interleaver.push(0, packet);
          }
        },
        warn: this.warn,
        onEnd: failure => {
          this.shared = this.shared.filter(other => other !== shared);
          shared.users.clear();
          this.tellNeeds();
          for (const [feed, { interleaver }] of shared.feeds) {
            if (failure) feed.end(failure);
            else interleaver.end(0);
          }
        },
      }),
    };
    this.shared.push(shared);
    return shared;
  }

  private leave(shared: SharedEncoder, feed: Feed, until = performance.now()) {
    const wasLast = shared.users.delete(feed) && shared.users.size === 0;
    if (wasLast) shared.encoder.finish(until);
    this.choosePicture(shared);
  }

  private encodeSound({ sound, picture }: FeedRequest, feed: Feed, interleaver: Interleaver) {
    const encoder = new SoundEncoder(sound, {
      onPacket: packet => interleaver.push(1, packet),
      onEnd: error => {
        this.soundOnly.delete(encoder);
        this.tellNeeds();
        if (error) feed.end({ code: code.other, error });
        else interleaver.end(1);
      },
    });
    this.soundOnly.set(encoder, picture);
    return encoder;
  }
}

/** Sound tracks without a picture. */
class SoundEncoder {
  readonly configurations = new Map<number, Buffer>();
  private process: EncoderProcess | null = null;
  private finished = false;

  constructor(
    private tracks: AudioTrackSettings[],
    private events: Pick<EncoderProcessEvents, 'onPacket' | 'onEnd'>,
  ) {}

  writeSound(block: MixedBlock) {
    if (this.finished && !this.process) return;
    this.process ??= new EncoderProcess(block.time, null, this.tracks, {
      ...this.events,
      onConfigurations: configurations => {
        for (const [track, value] of configurations) this.configurations.set(track, value);
      },
    });
    this.process.writeSound(block);
  }

  finish(until: EngineTime) {
    if (this.finished) return;
    this.finished = true;
    if (this.process) this.process.finish(until);
    else this.events.onEnd(null);
  }
}
