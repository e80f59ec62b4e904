import { Bitmap } from '../compositor/bitmap';
import type { PixelMemory } from '../compositor/pixel-memory';
import type { Drawing } from '../drawing/drawing';

export interface CanvasSize {
  width: number;
  height: number;
}

/** Held until `release` is called. */
export interface Placeholder {
  bitmap: Bitmap;
  release(): void;
}

/** What captures show without a picture. Many are as large as the canvas: those that say the same share one. */
export class Placeholders {
  private readonly shared = new Map<string, { bitmap: Promise<Bitmap>; holders: number }>();

  constructor(
    private readonly memory: PixelMemory,
    private readonly drawing: Drawing,
  ) {}

  async hold(file: string, message: string, size: CanvasSize): Promise<Placeholder> {
    const key = JSON.stringify([file, message, size]);
    const entry = this.shared.get(key) ?? { bitmap: this.draw(file, message, size), holders: 0 };
    this.shared.set(key, entry);
    entry.holders++;
    const release = () => {
      entry.holders--;
      if (entry.holders > 0) return;
      this.shared.delete(key);
      entry.bitmap.then(bitmap => bitmap.release()).catch(() => {});
    };
    try {
      return { bitmap: await entry.bitmap, release };
    } catch (error) {
      release();
      throw error;
    }
  }

  private async draw(file: string, message: string, size: CanvasSize): Promise<Bitmap> {
    const { width, height, pixels } = await this.drawing.drawPlaceholder(file, message, size);
    const bitmap = Bitmap.from(this.memory, width, height, pixels);
    bitmap.opaque = true;
    return bitmap;
  }
}
