/**
 * Pictures and sound for the tests of the outputs. Each second begins with a flash, on the left half
 * of the picture, and a beep; the right half counts the pictures.
 */
import { execFile } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { ComposedPicture, MixedBlock, SoundConsumer } from 'engine/process/parts';
import { samplesPerMs } from 'engine/process/sound/samples';
import type { ContextState, VideoInfo } from 'engine/protocol';
import { sleep } from 'util/time';

const run = promisify(execFile);

const signalMs = 100;
const darkest = 16;
const countStep = 6;
const countedTo = 30;
/** As in the studio, sound comes later than the picture of the same time. */
const soundLatencyMs = 100;

export interface Canvas {
  contextId: number;
  width: number;
  height: number;
  frameRate: number;
}

export const testCanvas: Canvas = { contextId: 1, width: 320, height: 180, frameRate: 30 };

const contextOf = ({ contextId, width, height, frameRate }: Canvas): ContextState => ({
  contextId,
  isInUse: true,
  video: {
    fpsNum: frameRate,
    fpsDen: 1,
    baseWidth: width,
    baseHeight: height,
    outputWidth: width,
    outputHeight: height,
  } as VideoInfo,
});

/** Whoever takes the pictures and the sound. */
interface Taker {
  wants(contextId: number): boolean;
  onPicture(picture: ComposedPicture): void;
  onSound: SoundConsumer;
}

/** Plays the parts of compositor and mixer, in real time. */
export class TestSignal {
  private started = performance.now();
  private pictures = new Map<number, number>();
  private blocks = 0;
  private timer: NodeJS.Timeout;

  constructor(
    /** Can be changed while it plays. */
    public canvases: Canvas[],
    private taker: Taker,
  ) {
    this.timer = setInterval(() => this.advance(), 5);
  }

  close() {
    clearInterval(this.timer);
  }

  private advance() {
    const now = performance.now() - this.started;
    for (const canvas of this.canvases) {
      const frameMs = 1000 / canvas.frameRate;
      let index = this.pictures.get(canvas.contextId) ?? 0;
      for (; index * frameMs <= now; index++) {
        if (!this.taker.wants(canvas.contextId)) continue;
        this.taker.onPicture({
          context: contextOf(canvas),
          mode: 'program',
          time: this.started + index * frameMs,
          width: canvas.width,
          height: canvas.height,
          i420: this.paint(canvas, index),
          readers: new Int32Array(1),
        });
      }
      this.pictures.set(canvas.contextId, index);
    }
    for (; this.blockTime + 1024 / samplesPerMs + soundLatencyMs <= now; this.blocks++) {
      this.taker.onSound(this.mix());
    }
  }

  private get blockTime() {
    return (this.blocks * 1024) / samplesPerMs;
  }

  private paint({ width, height, frameRate }: Canvas, index: number) {
    const picture = new Uint8Array((width * height * 3) / 2).fill(128);
    const flash = ((index % frameRate) * 1000) / frameRate < signalMs;
    const row = new Uint8Array(width).fill(flash ? 235 : 16);
    row.fill(darkest + (index % countedTo) * countStep, width / 2);
    for (let line = 0; line < height; line++) picture.set(row, line * width);
    return picture;
  }

  /** Track 1 beeps at 1 kHz, track 2 at 2 kHz. */
  private mix(): MixedBlock {
    const tracks = new Map<number, Float32Array>();
    for (const track of [1, 2]) {
      const samples = new Float32Array(2048);
      for (let index = 0; index < 1024; index++) {
        const ms = this.blockTime + index / samplesPerMs;
        if (ms % 1000 >= signalMs) continue;
        const sample = Math.sin(ms * track * 2 * Math.PI) * 0.5;
        samples[2 * index] = sample;
        samples[2 * index + 1] = sample;
      }
      tracks.set(track, samples);
    }
    return { time: this.started + this.blockTime, tracks };
  }
}

interface MediaSummary {
  codecs: string[];
  width: number;
  height: number;
  /** Counted by decoding: a file that can't be read to its end fails. */
  frames: number;
  /** As an ordinary mp4 or mov does, in its header. */
  statesFrames: boolean;
  /** From the first picture to the end of the last, at the test canvas's rate. */
  durationMs: number;
  /** The numbers that the pictures bear. */
  counts: number[];
  /** Milliseconds by which the beeps come after the flashes, one for each flash whose start is there. */
  soundOffsets: number[];
}

const decode = async (file: string, options: string[]) => {
  const command = ['-v', 'error', '-copyts', '-i', `file:${file}`, ...options, 'pipe:1'];
  const { stdout } = await run('ffmpeg', command, { encoding: 'buffer', maxBuffer: 1e9 });
  return new Uint8Array(stdout);
};

/** `track` is the sound track to listen to, from 0. */
export async function inspect(file: string, track = 0): Promise<MediaSummary> {
  const { stdout } = await run('ffprobe', [
    ...[
      '-v',
      'error',
      '-show_entries',
      'stream=codec_name,width,height,nb_frames:frame=pts_time,media_type',
    ],
    ...['-of', 'json', `file:${file}`],
  ]);
  const { streams, frames } = JSON.parse(stdout) as {
    streams: { codec_name: string; width?: number; height?: number; nb_frames?: string }[];
    frames: { media_type: string; pts_time: string }[];
  };
  const times = frames.flatMap(frame =>
    frame.media_type === 'video' ? [Number(frame.pts_time) * 1000] : [],
  );
  const pictures = await decode(file, [
    ...['-map', '0:v:0', '-fps_mode', 'passthrough', '-vf', 'scale=2:2:flags=area'],
    ...['-f', 'rawvideo', '-pix_fmt', 'yuv420p'],
  ]);
  // two by two pixels: four bytes of brightness, two of colour
  const brightness = (index: number, pixel: number) => pictures[index * 6 + pixel];
  const isFlash = (index: number) => brightness(index, 0) > 125;
  // After pictures that were left out, a flash may have begun long before.
  const follows = (index: number) => times[index] - times[index - 1] < 1500 / testCanvas.frameRate;
  const flashes = times.filter(
    (_, index) => index > 0 && isFlash(index) && !isFlash(index - 1) && follows(index),
  );
  const beeps = await findBeeps(file, track);

  return {
    codecs: streams.map(stream => stream.codec_name),
    width: streams[0].width ?? 0,
    height: streams[0].height ?? 0,
    frames: times.length,
    statesFrames: Number(streams[0].nb_frames) === times.length,
    durationMs: times.at(-1)! - times[0] + 1000 / testCanvas.frameRate,
    counts: times.map((_, index) => Math.round((brightness(index, 1) - darkest) / countStep)),
    soundOffsets: flashes.flatMap(flash => {
      const beep = beeps.find(time => Math.abs(time - flash) < 400);
      return beep === undefined ? [] : [beep - flash];
    }),
  };
}

/** Waits until more than a second of the recording in that folder is on the disk. */
export async function holdsASecond(folder: string) {
  const frames = async () => (await inspect(join(folder, readdirSync(folder)[0]))).frames;
  while ((await frames().catch(() => 0)) <= testCanvas.frameRate + 5) await sleep(500);
}

/** Pictures that are missing between the first and the last of these counts. */
export function missingPictures(counts: number[]) {
  const steps = counts
    .slice(1)
    .map((count, index) => (count - counts[index] + countedTo) % countedTo);
  return steps.reduce((sum, step) => sum + Math.max(0, step - 1), 0);
}

async function findBeeps(file: string, track: number) {
  const bytes = await decode(file, [
    ...['-map', `0:a:${track}`, '-af', 'aresample=async=1:first_pts=0'],
    ...['-ac', '1', '-f', 'f32le', '-c:a', 'pcm_f32le'],
  ]);
  const beeps: number[] = [];
  let loudUntil = Number.NEGATIVE_INFINITY;
  for (const [index, sample] of new Float32Array(bytes.buffer).entries()) {
    if (Math.abs(sample) < 0.1) continue;
    if (index - loudUntil > 500 * samplesPerMs) beeps.push(index / samplesPerMs);
    loudUntil = index;
  }
  return beeps;
}
