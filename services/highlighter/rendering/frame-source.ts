import { replaceFile } from 'util/replace-file';
import { toneMapping } from 'util/tone-mapping';
import { SCRUB_FRAMES, SCRUB_HEIGHT, SCRUB_WIDTH } from '../constants';
import { asFile, type FfmpegRun, startFfmpeg } from '../ffmpeg';
import type { ColourMatrix } from '../video-info';
import { FrameReadError } from './errors';
import { type ExportOptions, frameBytes } from './export-options';

/** Seconds. Beyond them a sprite is made of key frames: decoding all of a recording takes minutes. */
const longClip = 300;

/** A picture of other proportions gets black bars. */
function fitInto(width: number, height: number, colours: string, format: string) {
  const wide = `'clip(2*round(${height}*dar/2),2,${width})'`;
  const high = `'clip(2*round(${width}/dar/2),2,${height})'`;
  return `scale=${wide}:${high}:${colours},format=${format},pad=${width}:${height}:-1:-1,setsar=1`;
}

function blackFrame(options: ExportOptions) {
  return Buffer.alloc(frameBytes(options), 128).fill(16, 0, options.width * options.height);
}

/** The pictures of one trimmed clip, which can be read once. Until then it holds no memory for them. */
export class FrameSource {
  /** The last frame that came; black before the first. It stays as it is until the next read. */
  readBuffer = Buffer.alloc(0);
  /** How many frames have come. */
  currentFrame = 0;
  scrubJpg?: string;

  private writeBuffer = Buffer.alloc(0);
  private decoder?: FfmpegRun;
  /** What the decoder has given, and no frame has taken yet. */
  private pieces: Buffer[] = [];
  private finished = false;
  private onNews = () => {};
  /** The frame that is being fetched while the caller works on the one before. */
  private coming?: Promise<boolean>;
  private isReading = false;

  constructor(
    readonly sourcePath: string,
    readonly duration: number,
    readonly startTrim: number,
    readonly endTrim: number,
    readonly options: ExportOptions,
    readonly colourMatrix: ColourMatrix = 'auto',
  ) {}

  get trimmedDuration() {
    return this.duration - this.startTrim - this.endTrim;
  }

  get nFrames() {
    return Math.round(this.trimmedDuration * this.options.fps);
  }

  private get toneMapping() {
    return this.colourMatrix === 'hdr' ? toneMapping : [];
  }

  private get readMatrix() {
    return this.colourMatrix === 'hdr' ? 'bt709' : this.colourMatrix;
  }

  async exportScrubbingSprite(path: string) {
    this.scrubJpg = path;
    const colours = `in_color_matrix=${this.readMatrix}:out_color_matrix=bt601`;
    const filters = [
      `fps=${SCRUB_FRAMES / this.duration}`,
      ...this.toneMapping,
      fitInto(SCRUB_WIDTH, SCRUB_HEIGHT, colours, 'yuvj420p'),
      // The sound may last longer than the picture.
      `tpad=stop=${SCRUB_FRAMES}:stop_mode=clone`,
      `tile=${SCRUB_FRAMES}x1`,
    ];
    const { process, ended } = startFfmpeg(
      [
        ...(this.duration > longClip ? ['-skip_frame', 'nokey'] : []),
        ...['-i', asFile(this.sourcePath), '-map', '0:V:0', '-vf', filters.join()],
        ...['-frames:v', 1, '-c:v', 'mjpeg', '-q:v', 5, '-f', 'image2pipe', '-'],
      ],
      'output',
    );
    const [pieces] = await Promise.all([process.stdout!.toArray(), ended]);
    if (pieces.length === 0) throw new FrameReadError(this.sourcePath, 'No picture came');
    await replaceFile(path, Buffer.concat(pieces));
  }

  /** Lets the decoder get ready. The first read does that too. */
  start() {
    if (this.decoder) return;
    const { width, height, fps } = this.options;
    const colours = `in_color_matrix=${this.readMatrix}:out_color_matrix=bt709:out_range=tv`;
    const filters = [
      `fps=${fps}:start_time=0`,
      ...this.toneMapping,
      fitInto(width, height, colours, 'yuv420p'),
    ];
    this.readBuffer = blackFrame(this.options);
    this.writeBuffer = Buffer.alloc(this.readBuffer.length);
    this.decoder = startFfmpeg(
      [
        ...['-ss', this.startTrim.toFixed(6), '-i', asFile(this.sourcePath), '-map', '0:V:0'],
        ...['-vf', filters.join()],
        ...['-frames:v', this.nFrames, '-f', 'rawvideo', '-'],
      ],
      'output',
    );
    // Iterating over the stream takes nearly twice the time.
    this.decoder.process.stdout?.on('data', piece => {
      this.pieces.push(piece);
      this.onNews();
    });
    const finish = () => {
      this.finished = true;
      this.onNews();
    };
    this.decoder.ended.then(finish, finish);
    this.fetchFrame();
  }

  /** Whether a new frame is in `readBuffer`. */
  async readNextFrame(): Promise<boolean> {
    this.start();
    if (this.isReading) {
      console.log('Cannot read next frame while frame read is in progress');
      return false;
    }
    this.isReading = true;
    try {
      if (!(await this.coming)) return false;
    } catch (error) {
      throw new FrameReadError(this.sourcePath, error);
    } finally {
      this.isReading = false;
    }
    [this.readBuffer, this.writeBuffer] = [this.writeBuffer, this.readBuffer];
    this.currentFrame++;
    this.fetchFrame();
    return true;
  }

  end() {
    this.decoder?.process.kill('SIGKILL');
    this.decoder?.process.stdout?.destroy();
    this.readBuffer = this.writeBuffer = Buffer.alloc(0);
  }

  private fetchFrame() {
    this.coming = this.fill(this.writeBuffer);
    // The next read tells of a failure.
    this.coming.catch(() => {});
  }

  private async fill(frame: Buffer) {
    const { process, ended } = this.decoder!;
    process.stdout?.resume();
    for (let filled = 0; filled < frame.length; ) {
      const piece = this.pieces.shift();
      if (piece) {
        const copied = piece.copy(frame, filled);
        if (copied < piece.length) this.pieces.unshift(piece.subarray(copied));
        filled += copied;
      } else if (this.finished) return ended.then(() => false);
      else
        await new Promise<void>(resolve => {
          this.onNews = resolve;
        });
    }
    process.stdout?.pause();
    return true;
  }
}
