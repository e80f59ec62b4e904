import { open } from 'node:fs/promises';
import { FADE_OUT_DURATION } from '../../constants';
import { asFile, type FfmpegRun, startFfmpeg } from '../../ffmpeg';
import { FrameWriteError } from '../errors';
import type { ExportOptions } from '../export-options';

/** A reel ends with that many seconds of black and silence. */
const restSeconds = 0.2;

/** Of the frames, too: since ffmpeg 7 those that say nothing are converted to what the file shall say. */
const colours = [
  ...['-colorspace', 'bt709', '-color_primaries', 'bt709'],
  ...['-color_trc', 'bt709', '-color_range', 'tv'],
];

/** Encodes frames and a finished sound into an MP4. The encoder starts with the first frame. */
export class FrameWriter {
  /** Rejects as soon as the encoder fails, also while no frame is written. It is never fulfilled. */
  readonly failure = new Promise<never>((_, reject) => {
    this.fail = reject;
  });

  private encoder?: FfmpegRun;
  private fail!: (error: Error) => void;

  /** @param duration Seconds that the frames will fill. */
  constructor(
    readonly outputPath: string,
    readonly audioInput: string,
    readonly duration: number,
    readonly options: ExportOptions,
  ) {}

  /** The frame's bytes must stay as they are until the encoder has taken them. */
  async writeNextFrame(frame: Uint8Array) {
    if (!this.encoder) {
      this.encoder = this.start();
      this.encoder.ended.catch(error => this.fail(new FrameWriteError(this.outputPath, error)));
    }
    const { process, ended } = this.encoder;
    const refusal = await new Promise(resolve => process.stdin?.write(frame, resolve));
    if (!refusal) return;
    const reason = await ended.catch(error => error);
    throw new FrameWriteError(this.outputPath, reason ?? refusal);
  }

  /** Settled when the whole file is on the disk. */
  async end() {
    if (!this.encoder) return;
    this.encoder.process.stdin?.end();
    try {
      await this.encoder.ended;
      const file = await open(this.outputPath);
      await file.sync().finally(() => file.close());
    } catch (error) {
      throw new FrameWriteError(this.outputPath, error);
    }
  }

  private start() {
    const { width, height, fps, preset, complexFilter = '[0:v]null[final]' } = this.options;
    const start = Math.max(0, this.duration - FADE_OUT_DURATION - restSeconds).toFixed(6);
    const fadeOut = `type=out:duration=${FADE_OUT_DURATION}:start_time=${start}`;
    const graph = [
      complexFilter,
      `[final]format=yuv420p,fade=${fadeOut}[picture]`,
      `[1:a:0]afade=${fadeOut}[sound]`,
    ];
    return startFfmpeg(
      [
        ...['-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-s', `${width}x${height}`, '-framerate', fps],
        // Each place in its queue holds a whole frame.
        ...[...colours, '-thread_queue_size', 8, '-i', '-', '-i', asFile(this.audioInput)],
        ...['-filter_complex', graph.join(';'), '-map', '[picture]', '-map', '[sound]', '-r', fps],
        ...['-c:v', 'libx264', '-profile:v', 'high', '-preset:v', preset, ...colours],
        ...['-crf', preset === 'slow' ? 18 : 21, '-c:a', 'aac', '-b:a', '128k'],
        ...['-movflags', 'faststart', '-f', 'mp4', '-y', asFile(this.outputPath)],
      ],
      'input',
    );
  }
}
