import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { EngineTime } from 'engine/process/parts';
import type { AudioTrackSettings } from 'engine/protocol';
import { blockHeader, matroskaHeader } from './matroska-writer';
import { type Packet, type PacketFormat, pictureTrack } from './packets';

interface Format {
  extension: string;
  arguments: string[];
}

/**
 * In pieces of half a second, so that whatever ends the file leaves it playable. The header waits for
 * the first piece: only then can it say that the sound begins with the picture.
 */
const fragments = ['-frag_duration', '500000', '-movflags', '+delay_moov+default_base_moof'];

const transport: Format = { extension: 'ts', arguments: ['-f', 'mpegts'] };

const formats: Record<string, Format> = {
  mp4: { extension: 'mp4', arguments: ['-f', 'mp4', ...fragments] },
  mov: { extension: 'mov', arguments: ['-f', 'mov', ...fragments] },
  mkv: { extension: 'mkv', arguments: ['-f', 'matroska', '-cluster_time_limit', '1000'] },
  flv: { extension: 'flv', arguments: ['-f', 'flv'] },
  ts: transport,
  mpegts: transport,
};

/** Null for one that isn't known, or that can't hold so many sound tracks. */
export const findFormat = (name: string, soundTracks = 1): Format | null =>
  name === 'flv' && soundTracks > 1 ? null : (formats[name] ?? null);

export interface MediaFileOptions {
  path: string;
  format: Format;
  packets: PacketFormat;
  sound: AudioTrackSettings[];
  /** The time of the first picture, which is 0 in the file. */
  from: EngineTime;
}

export type MediaFileError = { kind: 'disk full' | 'other'; message: string };

const standstillMs = 30_000;

/** One file of encoded packets, written by a process that completes it even when the engine is gone. */
export class MediaFile {
  readonly from: EngineTime;
  bytes = 0;
  /** Settles once the file is closed, with what went wrong. */
  readonly closed: Promise<MediaFileError | null>;
  private command: ChildProcessByStdio<Writable, null, Readable>;
  private numbers: Map<number, number>;
  private errors = '';

  constructor(readonly options: MediaFileOptions) {
    const { sound } = options;
    const { width, height, frameRate, configurations } = options.packets;
    this.from = options.from;
    this.numbers = new Map([[pictureTrack, 1]]);
    for (const [index, { track }] of sound.entries()) this.numbers.set(track, index + 2);

    this.command = spawn(
      'ffmpeg',
      [
        ...['-hide_banner', '-loglevel', 'error', '-nostdin', '-y'],
        ...['-f', 'matroska', '-i', 'pipe:0', '-map', '0', '-c', 'copy'],
        ...['-flush_packets', '1', ...options.format.arguments, `file:${options.path}`],
      ],
      { stdio: ['pipe', 'ignore', 'pipe'], detached: true },
    );
    this.command.stdin.on('error', () => {});
    this.command.stderr.on('data', chunk => {
      this.errors = (this.errors + chunk).slice(-2000);
    });
    this.closed = new Promise(resolve => {
      this.command.on('error', error => resolve({ kind: 'other', message: error.message }));
      this.command.on('close', code => resolve(this.findError(code)));
    });

    this.command.stdin.write(
      matroskaHeader([
        { kind: 'picture', width, height, frameRate, h264: configurations.get(pictureTrack) },
        ...sound.map(({ track, name }) => ({
          kind: 'sound' as const,
          name,
          aac: configurations.get(track),
        })),
      ]),
    );
  }

  /** Bytes that the disk has not taken yet. */
  get waiting() {
    return this.command.stdin.writableLength;
  }

  get diskFull() {
    return /No space left|quota exceeded/i.test(this.errors);
  }

  write({ track, time, key, data }: Packet) {
    const number = this.numbers.get(track);
    if (!number || this.command.stdin.writableEnded) return;
    this.bytes += data.length;
    this.command.stdin.write(blockHeader(number, Math.max(0, time - this.from), data.length, key));
    this.command.stdin.write(data);
  }

  /** Completes the file. A disk that takes nothing any more can't hold this up for ever. */
  end() {
    this.command.stdin.end();
    let { waiting } = this;
    let movedAt = performance.now();
    const watch = setInterval(() => {
      if (this.waiting !== waiting) movedAt = performance.now();
      else if (performance.now() - movedAt > standstillMs) this.command.kill('SIGKILL');
      waiting = this.waiting;
    }, 1000);
    return this.closed.finally(() => clearInterval(watch));
  }

  private findError(code: number | null): MediaFileError | null {
    // the process can leave with 0 although the disk was full
    if (this.diskFull) return { kind: 'disk full', message: 'The disk is full' };
    if (code === 0) return null;
    return { kind: 'other', message: `The file can't be written: ${this.errors.trim() || code}` };
  }
}
