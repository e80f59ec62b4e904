import { createHash } from 'node:crypto';
import { access, constants, mkdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { askDisk } from 'util/ask-disk';
import { getScrubSpriteDirectory } from '../constants';
import { type ColourMatrix, probeClip } from '../video-info';
import type { ExportOptions } from './export-options';
import { FrameSource } from './frame-source';

const scrubOptions: ExportOptions = { fps: 30, width: 1280, height: 720, preset: 'ultrafast' };

const isReadable = (path: string) =>
  askDisk(dirname(path), () => access(path, constants.R_OK)).then(
    () => true,
    () => false,
  );

/** Another file of the same name, or a new one in the old one's place, gets a sprite of its own. */
async function spritePathOf(path: string) {
  const { size, mtimeMs } = await stat(path);
  const digest = createHash('sha256').update(`${path}\0${size}\0${mtimeMs}`).digest('hex');
  return join(getScrubSpriteDirectory(), `${digest.slice(0, 32)}-scrub.jpg`);
}

/** One clip file, while it is probed, gets its scrub sprite and is exported. Worker only. */
export class RenderingClip {
  /** Seconds. */
  duration?: number;
  hasAudio: boolean | null = null;
  /** Whether the last reset could not open the file. */
  deleted = false;
  /** Seconds. The owner sets both before a reset. */
  startTrim = 0;
  endTrim = 0;
  /** Each reset makes a new one. */
  frameSource?: FrameSource;

  private colourMatrix?: ColourMatrix;
  private initialisation?: Promise<void>;

  constructor(readonly sourcePath: string) {}

  /** Probes the file and sees to its sprite, once. Only a failed probe rejects. */
  init(): Promise<void> {
    this.initialisation ??= this.initialise();
    return this.initialisation;
  }

  async reset(options: ExportOptions) {
    const { sourcePath } = this;
    this.deleted = !(await isReadable(sourcePath));
    if (this.deleted) return;
    if (!this.duration || this.hasAudio === null) Object.assign(this, await probeClip(sourcePath));
    const { duration = 0, startTrim, endTrim, colourMatrix } = this;
    const times = [duration, startTrim, endTrim] as const;
    this.frameSource = new FrameSource(sourcePath, ...times, options, colourMatrix);
  }

  private async initialise() {
    await this.reset(scrubOptions);
    const { frameSource } = this;
    if (this.deleted || !frameSource) return;
    try {
      const sprite = await spritePathOf(this.sourcePath);
      frameSource.scrubJpg = sprite;
      if (await isReadable(sprite)) return;
      await mkdir(dirname(sprite), { recursive: true });
      await frameSource.exportScrubbingSprite(sprite);
    } catch (error) {
      console.error(`Can't make the scrub sprite of ${this.sourcePath}:`, error);
    }
  }
}
