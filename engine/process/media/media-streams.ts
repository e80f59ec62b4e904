import { spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { planarLength } from '../compositor/planar-length';
import { sampleBytes, samplesPerMs } from '../sound/samples';
import { FrameReader } from './frame-reader';
import type { MediaInput } from './media-input';
import { type MediaInfo, probeMedia } from './probe';

export interface StreamOptions {
  /** Arguments for ffmpeg: pictures come from descriptor 1, sound from 3. */
  command: string[];
  /** What it reads from descriptor 0. */
  text?: string;
  /** The file that it has open as descriptor 4. */
  file?: string;
  /** Bytes of a picture. Null when the output begins with a line that tells its size. */
  pictureLength: number | null;
}

export interface StreamEvents {
  /** Only when the output tells it. Each picture then has `frameHeader` bytes before it. */
  onSize?(width: number, height: number): void;
  /** A picture lies at that address, which is free once it has been given back as a place. */
  onFrame(address: number): void;
  /** Interleaved stereo samples at 48 kHz, cut anywhere. */
  onSound?(bytes: Uint8Array): void;
  /** The command has ended; the last of its error messages, if any. */
  onEnd(complaint: string): void;
  /** No place will be written to any more. */
  onClosed(): void;
}

export interface OpenStream {
  /** Pictures are read only into places in the shared memory that were given. */
  addPlace(address: number): void;
  /** Sound stops by itself after `soundAtATime`, until it is told again to go on. */
  pauseSound(isPaused: boolean): void;
  close(): void;
}

export interface MediaStreams {
  open(options: StreamOptions, events: StreamEvents): OpenStream;
  probe(input: MediaInput): Promise<MediaInfo>;
}

/**
 * Bytes, or a second. Files are decoded far faster than they are played: without a stop, a few looped
 * ones would flood whoever composes.
 */
export const soundAtATime = 1000 * samplesPerMs * sampleBytes;

/** What stands before each picture of an output that tells its size. */
export const frameHeader = 'FRAME\n'.length;
const longestHeader = 4096;

/** Runs the commands, and reads what they put out, in this thread. */
export const mediaHere = (memory: WebAssembly.Memory): MediaStreams => ({
  probe: probeMedia,
  open({ command, text, file, pictureLength }, events) {
    const stdin = text ? 'pipe' : 'ignore';
    const [program, ...first] = file ? ['sh', '-c', 'exec ffmpeg "$@" 4<"$0"', file] : ['ffmpeg'];
    const child = spawn(program, [...first, ...command], {
      stdio: [stdin, 'pipe', 'pipe', 'pipe'],
    });
    // The command may have ended before it has read all.
    child.stdin?.on('error', () => {}).end(text);
    const pictures = child.stdout as Readable;
    const sound = child.stdio[3] as Readable;
    const places: number[] = [];
    let frames: FrameReader | null = null;

    const begin = (length: number) => {
      frames = new FrameReader(memory, pictures, length, address => events.onFrame(address));
      for (const place of places.splice(0)) frames.addPlace(place);
    };
    if (pictureLength !== null) begin(pictureLength);
    else
      readHeader(pictures, (width, height) => {
        begin(frameHeader + planarLength(width, height));
        events.onSize?.(width, height);
      });
    let soundSinceOrder = 0;
    sound.on('data', (data: Buffer) => {
      soundSinceOrder += data.length;
      if (soundSinceOrder >= soundAtATime) sound.pause();
      // It may be told at once to go on.
      events.onSound?.(data);
    });

    let complaint = '';
    child.stderr!.on('data', (data: Buffer) => {
      complaint = (complaint + data).slice(-2000);
    });
    child.on('error', error => events.onEnd(error.message));
    child.on('close', () => events.onEnd(complaint.trim().split('\n').at(-1) ?? ''));
    return {
      addPlace(address) {
        if (frames) frames.addPlace(address);
        else places.push(address);
      },
      pauseSound(isPaused) {
        soundSinceOrder = 0;
        if (isPaused) sound.pause();
        else sound.resume();
      },
      close() {
        child.removeAllListeners();
        child.on('error', () => {});
        pictures.removeAllListeners('data');
        sound.removeAllListeners('data');
        child.kill('SIGKILL');
        events.onClosed();
      },
    };
  },
});

function readHeader(stream: Readable, onSize: (width: number, height: number) => void) {
  let header: Buffer = Buffer.alloc(0);
  const onData = (data: Buffer) => {
    header = Buffer.concat([header, data]);
    const end = header.indexOf('\n');
    if (end < 0 && header.length < longestHeader) return;
    stream.off('data', onData);
    const text = header.toString('latin1', 0, end);
    onSize(Number(/ W(\d+)/.exec(text)?.[1]), Number(/ H(\d+)/.exec(text)?.[1]));
    stream.emit('data', header.subarray(end + 1));
  };
  stream.on('data', onData);
}
