import { createReadStream } from 'node:fs';
import type { InputState } from 'engine/protocol';
import { type Bitmap, mostPixelsASide } from '../compositor/bitmap';
import type { TextStyle } from '../drawing/text';
import { requireOrdinaryFile } from '../ordinary-file';
import { toColour, toNumber, toText, toWhole } from '../setting-values';
import type { Use } from '../uses';
import type { PictureSource, SourceTools } from './source';
import { toBitmap } from './still-bitmap';
import { watchFile } from './watch-file';

/** More than any canvas shows; a log file may be endless. */
const mostBytes = 20_000;

export class TextSource implements PictureSource {
  private bitmap: Bitmap | null = null;
  private style!: TextStyle;
  private text = '';
  private file = '';
  private stopWatching: (() => void) | null = null;
  private order = 0;
  private isHidden = true;
  /** The file can't be read any more. Its text stays on air, and goes with that. */
  private isAway = false;

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings }: InputState) {
    this.style = readStyle(settings);
    const file = settings.read_from_file === true ? toText(settings.file) : '';
    if (file !== this.file) {
      this.file = file;
      this.stopWatching?.();
      this.stopWatching = file ? watchFile(file, () => this.readFile()) : null;
      this.text = '';
      this.isAway = false;
      if (file) this.readFile();
    }
    if (settings.read_from_file !== true) this.text = toText(settings.text);
    this.draw();
  }

  setUse(use: Use) {
    this.isHidden = use === 'hidden';
    this.dropLostText();
  }

  picture() {
    return this.bitmap;
  }

  close() {
    this.stopWatching?.();
    this.order++;
    this.file = '';
    this.bitmap?.release();
    this.bitmap = null;
  }

  private async readFile() {
    const { file } = this;
    try {
      await requireOrdinaryFile(file);
      let text = '';
      for await (const part of createReadStream(file, { encoding: 'utf8', end: mostBytes })) {
        text += part;
      }
      if (file !== this.file) return;
      this.isAway = false;
      this.text = text.replace(/^\uFEFF/, '').replace(/\r?\n$/, '');
      this.draw();
    } catch (error) {
      if (file !== this.file) return;
      this.tools.warn(`Its text can't be read: ${(error as Error).message}`);
      this.isAway = true;
      this.dropLostText();
    }
  }

  private dropLostText() {
    if (!this.isHidden || !this.isAway) return;
    this.text = '';
    this.bitmap?.release();
    this.bitmap = null;
    this.draw();
  }

  /** The old text stays until the new one has been drawn. */
  private async draw() {
    const order = ++this.order;
    const bitmap = await this.drawBitmap().catch(error => {
      this.tools.warn(`Its text can't be drawn: ${error.message}`);
      return null;
    });
    if (order !== this.order) return void bitmap?.release();
    this.bitmap?.release();
    this.bitmap = bitmap;
    this.tools.setSize(bitmap?.width ?? 0, bitmap?.height ?? 0);
  }

  private async drawBitmap(): Promise<Bitmap | null> {
    const { compositor, drawing } = this.tools;
    const picture = await drawing.drawText(this.text.slice(0, mostBytes), this.style);
    return picture && toBitmap(compositor.memory, picture);
  }
}

function readStyle(settings: InputState['settings']): TextStyle {
  const font = (settings.font ?? {}) as { face?: unknown; size?: unknown; flags?: unknown };
  const flags = toWhole(font.flags, 0, 255, 0);
  return {
    face: toText(font.face),
    fontFile: toText(settings.custom_font),
    size: toNumber(font.size, 1, 2000, 72),
    bold: (flags & 1) !== 0,
    italic: (flags & 2) !== 0,
    colour: toColour(settings.color),
    extent:
      settings.extents === true
        ? {
            width: toWhole(settings.extents_cx, 1, mostPixelsASide, 100),
            height: toWhole(settings.extents_cy, 1, mostPixelsASide, 100),
          }
        : null,
  };
}
