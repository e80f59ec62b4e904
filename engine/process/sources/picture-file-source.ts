import type { InputState } from 'engine/protocol';
import { LateAnswer } from 'util/ask-program';
import type { Bitmap } from '../compositor/bitmap';
import { readAnimation } from '../media/animation';
import { FirstPicture } from '../media/first-picture';
import { Movie } from '../media/movie';
import type { MovieOptions } from '../media/movie-command';
import { sizeOfPictureFile } from '../ordinary-file';
import type { EngineTime } from '../parts';
import { toText } from '../setting-values';
import type { Use } from '../uses';
import type { PictureSource, SourceTools } from './source';
import { toBitmap } from './still-bitmap';
import { watchFile } from './watch-file';

const againAfterMs = 3000;

/**
 * A picture file. It is decoded before something shows it, as long as there is room. What is on air outlasts its
 * file: a program may be writing that anew.
 */
export class PictureFileSource implements PictureSource {
  private file = '';
  /** Once it is decoded; 0 while unknown. */
  private bytes = 0;
  private unloadWhenHidden = false;
  private use: Use = 'hidden';
  /** What the picture is of; empty without one. */
  private shownFile = '';
  private bitmap: Bitmap | null = null;
  /** In place of the bitmap when the file moves. */
  private film: { options: MovieOptions; first: FirstPicture | null } | null = null;
  private animation: Movie | null = null;
  /** Its file is in order, whatever becomes of a decoder. */
  private hasPlayed = false;
  /** Grows with each file, so that a late answer about an old one is told. */
  private attempt = 0;
  /** One that has failed is tried again only when it changes, one that was `late` as long as it is awaited. */
  private state: 'idle' | 'loading' | 'late' | 'failed' = 'idle';
  private nextLook: NodeJS.Timeout | undefined;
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
    if (use !== 'hidden') return void this.load();
    clearTimeout(this.nextLook);
    if (this.state === 'failed' || this.state === 'late') this.forget();
    else if (this.unloadWhenHidden) this.unload();
    else this.stopAnimation();
  }

  get isOpening(): boolean {
    if (this.animation) return this.animation.isOpening;
    return this.state === 'loading' && !this.bitmap;
  }

  prepare() {
    const { film, tools } = this;
    const { compositor, media } = tools;
    const isAwaited = this.bytes === 0 || this.state !== 'idle';
    if (this.unloadWhenHidden || isAwaited || !compositor.memory.hasSpare(this.bytes)) return;
    if (!film) return this.bitmap ? undefined : this.load();
    if (film.first) return;
    film.first = new FirstPicture(compositor, media, film.options);
    return film.first.settled;
  }

  picture(time: EngineTime) {
    return this.animation ? this.animation.picture(time) : this.bitmap;
  }

  makeRoom() {
    this.unload();
  }

  close() {
    this.attempt++;
    clearTimeout(this.nextLook);
    this.stopWatching?.();
    this.unload();
  }

  private reload() {
    this.attempt++;
    this.state = 'idle';
    this.hasPlayed = false;
    this.bytes = 0;
    if (!this.file) this.forget();
    else if (this.use === 'hidden') {
      this.unload();
      void this.measure();
    } else void this.load(true);
  }

  private async measure() {
    const { attempt, file } = this;
    try {
      const { width, height } = await sizeOfPictureFile(file);
      if (attempt === this.attempt) this.setSize(width, height);
    } catch {
      // Perhaps a kind of file that only the decoder knows; it also says what is wrong.
      if (attempt === this.attempt) void this.load();
    }
  }

  private async load(again = false) {
    if (!this.file || this.state === 'loading' || this.state === 'failed') return;
    if (!again && this.film) return this.showAnimation();
    if (!again && this.bitmap) return;
    const { attempt, file } = this;
    this.state = 'loading';
    clearTimeout(this.nextLook);
    this.stopWatching ??= watchFile(file, () => this.reload());
    try {
      const options = await readAnimation(file, this.tools.media);
      const picture = options ? null : await this.tools.drawing.decodePicture(file);
      if (attempt !== this.attempt) return;
      const bitmap = picture && (await toBitmap(this.tools.compositor.memory, picture));
      if (attempt !== this.attempt) return bitmap?.release();
      this.state = 'idle';
      this.unload();
      this.shownFile = file;
      this.bitmap = bitmap;
      this.film = options && { options, first: null };
      const { width, height } = bitmap ?? options!.info.video!;
      this.setSize(width, height);
      this.showAnimation();
    } catch (error) {
      if (attempt !== this.attempt) return;
      this.tools.warn(`The picture ${file} can't be shown: ${(error as Error).message}`);
      this.state = error instanceof LateAnswer ? 'late' : 'failed';
      if (this.use === 'hidden' || this.shownFile !== file) this.forget();
      if (this.use === 'hidden' || this.state !== 'late') return;
      this.nextLook = setTimeout(() => this.load(true), againAfterMs).unref();
    }
  }

  private forget() {
    this.unload();
    this.tools.setSize(0, 0);
  }

  private setSize(width: number, height: number) {
    this.bytes = width * height * 4;
    this.tools.setSize(width, height);
  }

  private showAnimation() {
    if (!this.film || this.animation || this.use === 'hidden') return;
    const { options, first } = this.film;
    const { compositor, media } = this.tools;
    const onEnd = (error: string | null) => {
      this.animation?.freeze();
      if (error && !this.hasPlayed)
        this.tools.warn(`The picture ${this.file} can't be shown: ${error}`);
      // It has no end. Its decoder was lost, as when memory is short, and the next one can be as well.
      this.hasPlayed ||= this.animation?.hasBegun ?? false;
      if (!this.hasPlayed) return;
      this.nextLook = setTimeout(() => this.load(true), againAfterMs).unref();
    };
    this.animation = new Movie(compositor, media, options, null, onEnd, first);
  }

  private stopAnimation() {
    this.animation?.close();
    this.animation = null;
  }

  private unload() {
    this.shownFile = '';
    this.bitmap?.release();
    this.bitmap = null;
    this.stopAnimation();
    this.film?.first?.release();
    this.film = null;
  }
}
