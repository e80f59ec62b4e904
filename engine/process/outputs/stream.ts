import type { EngineTime } from 'engine/process/parts';
import type { StreamStart } from 'engine/protocol';
import { timeAsleep } from 'util/time-asleep';
import type { Encoders, RunningFeed } from './encoders';
import { PacketSender } from './packet-sender';
import { isKeyPicture, mostKeptBytes, type Packet } from './packets';
import { type PublishError, type PublisherLimits, RtmpPublisher } from './rtmp/publisher';
import { parseTarget, type StreamTarget } from './rtmp/target';
import { code, type Failure, type Signal } from './signals';

const codeOf = { unreachable: code.connectFailed, refused: code.refused, lost: code.disconnected };

const soundOf = ({ audio, vodAudio }: StreamStart) =>
  vodAudio && vodAudio.track !== audio.track ? [audio, vodAudio] : [audio];

/** A stream to one server, from the command that starts it to its end. */
export class Stream {
  readonly ended: Promise<void>;
  private settle!: () => void;
  private target: StreamTarget | null;
  private feed: RunningFeed | null = null;
  private publisher: RtmpPublisher | null = null;
  private sender: PacketSender | null = null;

  private state: 'connecting' | 'live' | 'reconnecting' | 'ended' = 'connecting';
  stopping = false;
  private retries = 0;
  /** When the user started it, or there was a connection last. */
  private sleptBefore = timeAsleep();
  private timers = new Set<NodeJS.Timeout>();

  /** Packets that are not due yet, or that wait for a connection. */
  private queue: Packet[] = [];
  private delayMs: number;
  private feedEnded = false;
  private past = { bytes: 0, sent: 0, dropped: 0 };

  constructor(
    private request: StreamStart,
    encoders: Encoders,
    private signal: Signal,
    private warn: (message: string) => void,
    private limits: PublisherLimits,
  ) {
    this.ended = new Promise(resolve => {
      this.settle = resolve;
    });
    this.delayMs = request.delaySeconds * 1000;
    signal('starting');
    const { server, key, username, password = '' } = request;
    this.target = parseTarget(server, key, username ? { username, password } : null);
    if (!this.target) {
      this.end({ code: code.badPath, error: 'The address of the server or the key is missing' });
      return;
    }
    this.feed = encoders.join(
      {
        context: request.context,
        picture: 'stream',
        encoderOf: 'stream',
        video: request.video,
        sound: soundOf(request),
      },
      {
        onStart: () => {
          // nothing is due before
          if (this.delayMs > 0) this.after(this.delayMs, () => this.connect());
        },
        onPacket: packet => this.onPacket(packet),
        onEnd: failure => {
          this.feedEnded = true;
          if (failure) this.end(failure);
          else this.sendDue();
        },
      },
    );
    if (this.delayMs === 0) this.connect();
    else this.every(20, () => this.sendDue());
  }

  /** Bytes and pictures over all connections of this stream. */
  get counters() {
    return {
      bytes: this.past.bytes + (this.publisher?.bytesTaken ?? 0),
      sent: this.past.sent + (this.sender?.sentPictures ?? 0),
      dropped: this.past.dropped + (this.sender?.droppedPictures ?? 0),
    };
  }

  stop(until: EngineTime, force: boolean) {
    if (this.state === 'ended') return;
    const wasLive = this.state !== 'connecting';
    if (!this.stopping && (wasLive || !force)) {
      this.signal('stopping');
      // at once, also with a delay: the other canvas stops with this signal and ends with this one
      this.signal('deactivate');
    }
    this.stopping = true;
    this.feed?.stop(until);
    if (force || this.state !== 'live') this.end(null, force);
  }

  private connect() {
    if (this.state === 'ended') return;
    const events = { onLost: (error: PublishError) => this.onLost(error), warn: this.warn };
    const publisher = new RtmpPublisher(this.target!, events, this.limits);
    this.publisher = publisher;
    publisher.connected.then(
      () => this.onLive(publisher),
      (error: PublishError) => {
        if (this.state === 'reconnecting') this.retry(error);
        else if (this.state === 'connecting') {
          this.end({ code: codeOf[error.kind], error: error.message });
        }
      },
    );
  }

  private onLive(publisher: RtmpPublisher) {
    if (this.state === 'ended') return publisher.destroy();
    // The start or the loss can have come before the sleep.
    if (this.hasSleptLong) return this.endAfterSleep();
    const { keepDelayOnReconnect } = this.request;
    this.sender = new PacketSender(publisher, () => this.feed!.format, this.request);
    const first = this.queue.find(isKeyPicture);
    if (this.delayMs > 0 && keepDelayOnReconnect && first) {
      this.delayMs = Math.max(this.delayMs, performance.now() - first.decodeTime);
    }
    if (this.state === 'connecting') {
      this.signal('activate');
      this.signal('start');
    } else this.signal('reconnect_success');
    this.state = 'live';
    this.retries = 0;
    this.sleptBefore = timeAsleep();
    this.sendDue();
  }

  private onLost(error: PublishError) {
    this.past = this.counters;
    this.publisher = null;
    this.sender = null;
    if (this.state === 'ended') return;
    // whoever is stopping anyway doesn't wait for the server to come back
    if (this.stopping) return this.end(null);
    if (!this.request.reconnect.enabled) {
      return this.end({ code: code.disconnected, error: error.message });
    }
    this.state = 'reconnecting';
    this.signal('reconnect');
    this.retry(error);
  }

  private retry({ message }: PublishError) {
    this.warn(`The ${this.request.stream} stream has no connection: ${message}`);
    const { maxRetries, retryDelaySeconds } = this.request.reconnect;
    if (this.retries++ >= maxRetries) {
      const error = `The server did not come back after ${maxRetries} attempts`;
      return this.end({ code: code.disconnected, error });
    }
    if (this.hasSleptLong) return this.endAfterSleep();
    this.after(retryDelaySeconds * 1000, () => this.connect());
  }

  /** Whoever opens a laptop the next morning doesn't think of being on air. */
  private get hasSleptLong() {
    const { maxRetries, retryDelaySeconds } = this.request.reconnect;
    return timeAsleep() - this.sleptBefore > maxRetries * retryDelaySeconds * 1000;
  }

  private endAfterSleep() {
    const error = 'The computer has slept for longer than all attempts would have taken';
    this.end({ code: code.disconnected, error });
  }

  private onPacket(packet: Packet) {
    this.queue.push(packet);
    if (this.state === 'live') this.sendDue();
    else if (isKeyPicture(packet)) this.forgetMissed();
  }

  /** Keeps what is due next, so that a connection can begin with a picture at once. */
  private forgetMissed() {
    const keepsAll = this.delayMs > 0 && this.request.keepDelayOnReconnect;
    if (this.state === 'reconnecting' && keepsAll) {
      const bytes = this.queue.reduce((sum, { data }) => sum + data.length, 0);
      if (bytes < mostKeptBytes) return;
    }
    const due = performance.now() - this.delayMs;
    const newest = this.queue.findLastIndex(
      packet => isKeyPicture(packet) && (this.delayMs === 0 || packet.decodeTime <= due),
    );
    if (newest > 0) this.queue.splice(0, newest);
  }

  private sendDue() {
    if (this.state !== 'live') return;
    const due = performance.now() - this.delayMs;
    while (this.queue.length > 0 && this.queue[0].decodeTime <= due) {
      this.sender!.send(this.queue.shift()!);
    }
    if (this.feedEnded && this.queue.length === 0) this.end(null);
  }

  private end(failure: Failure | null, force = false) {
    if (this.state === 'ended') return;
    this.state = 'ended';
    for (const timer of this.timers) clearTimeout(timer);
    this.queue = [];
    this.feed?.stop();
    const closed = this.publisher?.close();
    const finish = () => {
      this.signal('stop', failure ?? {});
      this.settle();
    };
    if (force || !closed) finish();
    else void closed.then(finish);
  }

  private after(delay: number, action: () => void) {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      action();
    }, delay);
    this.timers.add(timer);
  }

  private every(interval: number, action: () => void) {
    this.timers.add(setInterval(action, interval));
  }
}
