/** Pictures and sound for the tests of the outputs: each second begins with a flash and a beep. */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { MixedBlock, Outputs, SoundConsumer, SoundSide } from 'engine/process/parts';
import type { ContextState, VideoInfo } from 'engine/protocol';

const run = promisify(execFile);

const signalMs = 100;
const samplesPerMs = 48;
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
  video: {
    fpsNum: frameRate,
    fpsDen: 1,
    baseWidth: width,
    baseHeight: height,
    outputWidth: width,
    outputHeight: height,
  } as VideoInfo,
});

/** Plays the parts of compositor and mixer, in real time. */
export class TestSignal {
  private consumers = new Set<SoundConsumer>();
  private started = performance.now();
  private timer: NodeJS.Timeout | undefined;
  private pictures = new Map<number, number>();
  private blocks = 0;

  constructor(private canvases: Canvas[] = [testCanvas]) {}

  readonly sound: SoundSide = {
    listen: consumer => {
      this.consumers.add(consumer);
      return () => this.consumers.delete(consumer);
    },
    open: () => ({ write() {}, flush() {}, close() {} }),
    setHeard() {},
    apply() {},
    devices: async () => ({ inputAudio: [], outputAudio: [] }),
    close() {},
  };

  /** Changes what the pictures side composes from now on. */
  setCanvases(canvases: Canvas[]) {
    this.canvases = canvases;
  }

  get listeners() {
    return this.consumers.size;
  }

  feed(outputs: Outputs) {
    this.timer = setInterval(() => this.advance(outputs), 5);
  }

  close() {
    clearInterval(this.timer);
  }

  private advance(outputs: Outputs) {
    const now = performance.now() - this.started;
    for (const canvas of this.canvases) {
      const frameMs = 1000 / canvas.frameRate;
      let index = this.pictures.get(canvas.contextId) ?? 0;
      for (; index * frameMs <= now; index++) {
        if (!outputs.wants(canvas.contextId, 'program')) continue;
        outputs.onPicture({
          context: contextOf(canvas),
          mode: 'program',
          time: this.started + index * frameMs,
          width: canvas.width,
          height: canvas.height,
          i420: this.paint(canvas, (index * frameMs) % 1000 < signalMs),
        });
      }
      this.pictures.set(canvas.contextId, index);
    }
    for (; this.blockTime + 1024 / samplesPerMs + soundLatencyMs <= now; this.blocks++) {
      const block = this.mix();
      for (const consumer of this.consumers) consumer(block);
    }
  }

  private get blockTime() {
    return (this.blocks * 1024) / samplesPerMs;
  }

  private paint({ width, height }: Canvas, flash: boolean) {
    const picture = new Uint8Array((width * height * 3) / 2).fill(128);
    picture.fill(flash ? 235 : 16, 0, width * height);
    return picture;
  }

  /** Track 1 beeps at 1 kHz, track 2 at 2 kHz, and so on. */
  private mix(): MixedBlock {
    const tracks = new Map<number, Float32Array>();
    for (let track = 1; track <= 6; track++) {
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

export interface MediaSummary {
  codecs: string[];
  frames: number;
  /** Of the picture, in seconds. */
  duration: number;
  width: number;
  height: number;
}

/** Counts by decoding: a file that can't be read to its end fails. */
export async function inspect(file: string): Promise<MediaSummary> {
  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-count_frames', '-show_entries'],
    ...['stream=codec_name,nb_read_frames,width,height', '-of', 'json', `file:${file}`],
  ]);
  const { streams } = JSON.parse(stdout) as { streams: Record<string, string | number>[] };
  const times = await pictureTimes(file);
  return {
    codecs: streams.map(stream => String(stream.codec_name)),
    frames: Number(streams[0].nb_read_frames),
    duration: times.at(-1)! - times[0],
    width: Number(streams[0].width),
    height: Number(streams[0].height),
  };
}

export async function pictureTimes(file: string): Promise<number[]> {
  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-select_streams', 'v:0', '-show_entries', 'frame=pts_time'],
    ...['-of', 'csv=p=0', `file:${file}`],
  ]);
  // some frames are followed by empty lines
  return stdout.split('\n').filter(Boolean).map(Number.parseFloat);
}

const decode = (file: string, options: string[]) =>
  run('ffmpeg', ['-v', 'error', '-copyts', '-i', `file:${file}`, ...options, 'pipe:1'], {
    encoding: 'buffer',
    maxBuffer: 1e9,
  });

/** Milliseconds by which the beeps come after the flashes, one for each second of the file. */
export async function soundOffsets(file: string, track = 0): Promise<number[]> {
  const times = await pictureTimes(file);
  const pictures = (
    await decode(file, ['-map', '0:v:0', '-fps_mode', 'passthrough', '-vf', 'scale=1:1', ...gray])
  ).stdout;
  const sound = await decode(file, [
    ...['-map', `0:a:${track}`, '-af', 'aresample=async=1:first_pts=0'],
    ...['-ac', '1', '-f', 'f32le', '-c:a', 'pcm_f32le'],
  ]);
  const samples = new Float32Array(new Uint8Array(sound.stdout).buffer);

  const flashes = times.filter((_, index) => pictures[index] > 125 && !(pictures[index - 1] > 125));
  const beeps: number[] = [];
  let quietSince = 0;
  for (const [index, sample] of samples.entries()) {
    if (Math.abs(sample) < 0.1) continue;
    if (index - quietSince > 500 * samplesPerMs) beeps.push(index / samplesPerMs / 1000);
    quietSince = index;
  }
  return flashes
    .filter(flash => flash > 0.5)
    .flatMap(flash => {
      const beep = beeps.find(time => Math.abs(time - flash) < 0.4);
      return beep === undefined ? [] : [(beep - flash) * 1000];
    });
}

const gray = ['-f', 'rawvideo', '-pix_fmt', 'gray'];
