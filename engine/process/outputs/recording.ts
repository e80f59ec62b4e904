import { statfs } from 'node:fs/promises';
import type { EngineTime } from 'engine/process/parts';
import type { RecordingStart } from 'engine/protocol';
import type { Encoders, RunningFeed } from './encoders';
import { fileName, removeEmptyFile, reserveFile } from './file-names';
import { findFormat, MediaFile } from './media-file';
import { isKeyPicture, type Packet, pictureTrack } from './packets';
import { code, type Failure, type Signal, unwritable } from './signals';

const leastFreeBytes = 100e6;
/** A disk that is this far behind won't catch up. */
const mostWaitingBytes = 200e6;

/** Free bytes for this user in the file system of a folder. */
export const freeBytes = async (folder: string) => {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
};

/** A recording, from the command that starts it to its last file. */
export class Recording {
  /** Settles once the last file is closed and announced. */
  readonly ended: Promise<void>;
  private settle!: () => void;
  private feed: RunningFeed | null = null;
  private failure: Failure | null = null;
  stopping = false;
  private watch: NodeJS.Timeout | undefined;

  private current: MediaFile | null = null;
  /** The part before, until the last of its sound has come. */
  private previous: MediaFile | null = null;
  /** Finished parts are announced in their order. */
  private announced: Promise<void> = Promise.resolve();
  /** A file for the next part, and the earliest time that it can begin. */
  private next: { path: string; from: EngineTime } | null = null;
  /** Asked for before the first packet came. */
  private earlySplit: EngineTime | null = null;
  private preparing: Promise<void> | null = null;

  constructor(
    private request: RecordingStart,
    private encoders: Encoders,
    private signal: Signal,
    private readFreeBytes: (folder: string) => Promise<number>,
  ) {
    this.ended = new Promise(resolve => {
      this.settle = resolve;
    });
    signal('starting');
    void this.start();
  }

  /** Goes on in a new file, without losing a picture. */
  split() {
    const now = performance.now();
    if (this.current) this.prepareNext(now);
    else this.earlySplit = now;
  }

  stop() {
    if (this.stopping) return;
    this.stopping = true;
    if (!this.failure) this.signal('stopping');
    this.feed?.stop();
  }

  private async start() {
    const { request } = this;
    if (!findFormat(request.file.format, request.audio.length)) {
      const error = `The format ${request.file.format} can't hold this recording`;
      return this.finish({ code: code.unsupported, error });
    }
    try {
      await this.reserve(performance.now(), request.file.overwriteIfExists);
    } catch {
      return this.finish(unwritable(request.file.folder));
    }
    await this.watchDisk();
    if (this.stopping || this.failure) return this.finish(null);

    this.feed = this.encoders.join(
      {
        context: request.context,
        picture: 'recording',
        encoderOf: request.encoderOf,
        video: request.video,
        sound: request.audio,
      },
      {
        onStart: () => this.signal('start'),
        onPacket: packet => this.onPacket(packet),
        onEnd: error => void this.finish(error ? { code: code.other, error } : null),
      },
    );
  }

  private onPacket(packet: Packet) {
    const startsPart = isKeyPicture(packet) && this.next;
    if (startsPart && (!this.current || packet.time >= startsPart.from - 1)) {
      this.startPart(startsPart.path, packet.time);
    }
    const { current, previous } = this;
    if (!current) return;

    if (previous && packet.decodeTime > current.from) this.closePrevious();
    const isLate = packet.track !== pictureTrack && packet.time < current.from;
    (isLate ? previous : current)?.write(packet);

    this.splitByRule(current, packet.time);
    if (current.diskFull) this.fail({ code: code.diskFull, error: 'The disk is full' });
    else if (current.waiting > mostWaitingBytes) {
      this.fail({ code: code.other, error: "The disk can't keep up with the recording" });
    }
  }

  private startPart(path: string, from: EngineTime) {
    this.closePrevious();
    this.previous = this.current;
    this.next = null;
    this.current = new MediaFile({
      path,
      from,
      format: findFormat(this.request.file.format)!,
      packets: this.feed!.format,
      sound: this.request.audio,
    });
    const { closed } = this.current;
    void closed.then(error => {
      if (error) this.fail(this.toFailure(error));
    });
    if (this.earlySplit !== null) this.prepareNext(this.earlySplit);
    this.earlySplit = null;
  }

  private closePrevious() {
    const file = this.previous;
    if (!file) return;
    this.previous = null;
    const ended = file.end();
    this.announced = this.announced.then(async () => {
      await ended;
      this.signal('wrote', { file: file.options.path });
    });
  }

  private splitByRule(part: MediaFile, now: EngineTime) {
    const rule = this.request.split;
    if (!rule || this.next || this.preparing) return;
    if (rule.every === 'size') {
      if (part.bytes >= rule.megabytes * 1e6) this.prepareNext(now);
    } else {
      const end = part.from + rule.seconds * 1000;
      // a little before, so that the file is there in time
      if (now >= end - 1000) this.prepareNext(end);
    }
  }

  private prepareNext(from: EngineTime) {
    if (this.next || this.preparing || this.stopping) return;
    // never over an earlier part that has the same name
    this.preparing = this.reserve(from, false)
      .catch(() => this.fail(unwritable(this.request.file.folder)))
      .finally(() => {
        this.preparing = null;
      });
  }

  private async reserve(from: EngineTime, overwrite: boolean) {
    const { file } = this.request;
    const extension = findFormat(file.format)!.extension;
    const name = fileName(file, new Date());
    this.next = { path: await reserveFile(file.folder, name, extension, overwrite), from };
  }

  /** One question at a time: those to a disk that no longer answers would hold up all other files. */
  private async watchDisk() {
    const free = await this.readFreeBytes(this.request.file.folder).catch(() => null);
    if (free !== null && free < leastFreeBytes) {
      this.fail({ code: code.diskFull, error: 'The disk is full' });
    }
    if (!this.stopping) this.watch = setTimeout(() => void this.watchDisk(), 1000);
  }

  private toFailure({ kind, message }: { kind: 'disk full' | 'other'; message: string }): Failure {
    return { code: kind === 'disk full' ? code.diskFull : code.other, error: message };
  }

  /** Ends in order, so that everything up to now stays playable. */
  private fail(failure: Failure) {
    if (this.failure || this.stopping) return;
    this.failure = failure;
    this.stop();
  }

  private async finish(failure: Failure | null) {
    clearTimeout(this.watch);
    this.failure ??= failure;
    this.stopping = true;
    this.closePrevious();
    const last = this.current;
    const error = await last?.end();
    if (error) this.failure ??= this.toFailure(error);
    await this.preparing;
    if (this.next) await removeEmptyFile(this.next.path);
    await this.announced;
    const isEmpty = !last || (await removeEmptyFile(last.options.path));
    this.signal('stop', this.failure ?? {});
    if (!isEmpty) this.signal('wrote', { file: last.options.path });
    this.settle();
  }
}
