import type { InputState } from 'engine/protocol';
import { imageSizeFromFile } from 'image-size/fromFile';
import type { Bitmap } from '../compositor/bitmap';
import { readAnimation } from '../media/animation';
import { Movie } from '../media/movie';
import type { MovieOptions } from '../media/movie-command';
import { requireOrdinaryFile } from '../ordinary-file';
import type { EngineTime } from '../parts';
import { toText } from '../setting-values';
import type { Use } from '../uses';
import type { PictureSource, SourceTools } from './source';
import { toBitmap } from './still-bitmap';
import { watchFile } from './watch-file';

/** A picture file. It is decoded when something first shows it; until then only its size is known. */
export class PictureFileSource implements PictureSource {
  private file = '';
  private unloadWhenHidden = false;
  private use: Use = 'hidden';
  private bitmap: Bitmap | null = null;
  /** In place of the bitmap when the file moves. */
  private animation: Movie | null = null;
  /** Grows with each file, so that a late answer about an old one is told. */
  private attempt = 0;
  private isLoading = false;
  private stopWatching: (() => void) | null = null;

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings }: InputState) {
    this.unloadWhenHidden = settings.unloadWhenHidden === true;
    const file = toText(settings.file);
    if (file !== this.file) {
      this.file = file;
      this.stopWatching?.();
      this.stopWatching = null;
      this.reload();
    }
    this.setUse(this.use);
  }

  setUse(use: Use) {
    this.use = use;
    if (use !== 'hidden') this.load();
    else if (this.unloadWhenHidden || this.animation) this.unload();
  }

  picture(time: EngineTime) {
    return this.animation ? this.animation.picture(time) : this.bitmap;
  }

  makeRoom() {
    this.unload();
  }

  close() {
    this.attempt++;
    this.stopWatching?.();
    this.unload();
  }

  private reload() {
    this.attempt++;
    this.isLoading = false;
    if (!this.file) {
      this.unload();
      this.tools.setSize(0, 0);
    } else if (this.use === 'hidden') {
      this.unload();
      this.measure();
    } else {
      this.load(true);
    }
  }

  private async measure() {
    const { attempt, file } = this;
    try {
      await requireOrdinaryFile(file);
      const { width, height, orientation = 1 } = await imageSizeFromFile(file);
      if (attempt !== this.attempt) return;
      // From the fifth on, cameras mean a picture that lies on its side.
      if (orientation >= 5) this.tools.setSize(height, width);
      else this.tools.setSize(width, height);
    } catch {
      // Perhaps a kind of file that only the decoder knows; it also says what is wrong.
      if (attempt === this.attempt) this.load();
    }
  }

  private async load(again = false) {
    const isLoaded = this.bitmap !== null || this.animation !== null;
    if (!this.file || this.isLoading || (isLoaded && !again)) return;
    const { attempt, file } = this;
    this.isLoading = true;
    this.stopWatching ??= watchFile(file, () => this.reload());
    try {
      const options = await readAnimation(file, this.tools.media);
      const picture = options ? null : await this.tools.drawing.decodePicture(file);
      if (attempt !== this.attempt) return;
      const bitmap = picture && (await toBitmap(this.tools.compositor.memory, picture));
      if (attempt !== this.attempt) return bitmap?.release();
      this.unload();
      if (bitmap) this.showStill(bitmap);
      else if (options && this.use !== 'hidden') this.showAnimation(options);
    } catch (error) {
      if (attempt !== this.attempt) return;
      this.unload();
      this.tools.setSize(0, 0);
      this.tools.warn(`The picture ${file} can't be shown: ${(error as Error).message}`);
      // `isLoading` stays: the same file is tried again only when it changes.
      return;
    }
    this.isLoading = false;
  }

  private showStill(bitmap: Bitmap) {
    this.bitmap = bitmap;
    this.tools.setSize(bitmap.width, bitmap.height);
  }

  private showAnimation(options: MovieOptions) {
    const { width, height } = options.info.video!;
    this.tools.setSize(width, height);
    this.animation = new Movie(this.tools.compositor, this.tools.media, options, null, error => {
      this.unload();
      if (error) this.tools.warn(`The picture ${this.file} can't be shown: ${error}`);
    });
  }

  private unload() {
    this.bitmap?.release();
    this.bitmap = null;
    this.animation?.close();
    this.animation = null;
  }
}
