import type { InputState } from 'engine/protocol';
import { Bitmap, mostPixelsASide } from '../compositor/bitmap';
import { toColour, toWhole } from '../setting-values';
import type { PictureSource, SourceTools } from './source';

export class ColourSource implements PictureSource {
  private bitmap: Bitmap | null = null;

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings }: InputState) {
    const width = toWhole(settings.width, 1, mostPixelsASide, 1920);
    const height = toWhole(settings.height, 1, mostPixelsASide, 1080);
    const { memory } = this.tools.compositor;
    this.close();
    this.bitmap = Bitmap.plain(memory, width, height, toColour(settings.color));
    this.tools.setSize(width, height);
  }

  picture() {
    return this.bitmap;
  }

  close() {
    this.bitmap?.release();
    this.bitmap = null;
  }
}
