import type { PixelMemory } from './pixel-memory';

/** Larger pictures are refused: the compositor's lines hold no more. */
export const mostPixelsASide = 16384;

let lastVersion = 0;

/** What sources, filters and scenes show: a bitmap, or one with an empty frame around it. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly version: number;
  readonly opaque: boolean;
  /** All pixels that aren't transparent; the frame takes no memory. */
  readonly content: Bitmap;
  /** Where the content lies. */
  readonly left: number;
  readonly top: number;
}

/** A picture in the shared memory: premultiplied RGBA, rows padded to whole vectors. */
export class Bitmap implements Picture {
  /** No two contents of any pictures ever share a version. */
  version = ++lastVersion;
  /** True promises that every pixel is. */
  opaque = false;
  /** Smaller copies, made by the compositor when it draws the picture at less than half its size. */
  readonly smaller = new Map<string, Bitmap>();
  readonly content = this;
  readonly left = 0;
  readonly top = 0;

  private constructor(
    private readonly memory: PixelMemory,
    readonly address: number,
    readonly stride: number,
    readonly width: number,
    readonly height: number,
    private readonly ownsPixels: boolean,
  ) {}

  /** The pixels are whatever lay there before. */
  static create(memory: PixelMemory, width: number, height: number): Bitmap {
    if (!(width >= 1 && height >= 1 && width <= mostPixelsASide && height <= mostPixelsASide)) {
      throw new Error(`A picture of ${width}x${height} pixels is not possible`);
    }
    const stride = Math.ceil(width / 8) * 32;
    // Reading two neighbours at the last pixel reaches a little further.
    const address = memory.allocate(stride * height + 64);
    return new Bitmap(memory, address, stride, width, height, true);
  }

  /** `pixels` are premultiplied RGBA without padding. */
  static from(memory: PixelMemory, width: number, height: number, pixels: Uint8Array): Bitmap {
    const bitmap = Bitmap.create(memory, width, height);
    bitmap.write(pixels);
    return bitmap;
  }

  /** One colour (packed, alpha highest, not premultiplied): all rows are the same. */
  static plain(memory: PixelMemory, width: number, height: number, colour: number): Bitmap {
    const row = Bitmap.create(memory, width, 1);
    const plain = new Bitmap(memory, row.address, 0, width, height, true);
    const alpha = colour >>> 24;
    const channel = (shift: number) => Math.round((((colour >>> shift) & 255) * alpha) / 255);
    const pixel = [channel(0), channel(8), channel(16), alpha];
    const bytes = memory.bytes(row.address, row.stride);
    for (let at = 0; at < bytes.length; at += 4) bytes.set(pixel, at);
    plain.opaque = alpha === 255;
    return plain;
  }

  /** A part of this picture, on the same pixels; valid as long as they are. */
  part(left: number, top: number, width: number, height: number): Bitmap {
    const address = this.address + top * this.stride + left * 4;
    const part = new Bitmap(this.memory, address, this.stride, width, height, false);
    part.opaque = this.opaque;
    return part;
  }

  changed() {
    this.version = ++lastVersion;
  }

  write(pixels: Uint8Array) {
    const length = this.width * 4;
    const target = this.memory.bytes(this.address, this.stride * this.height);
    for (let row = 0; row < this.height; row++) {
      target.set(pixels.subarray(row * length, (row + 1) * length), row * this.stride);
    }
    this.changed();
  }

  /** A copy without padding. */
  read(target: Uint8Array = new Uint8Array(this.width * this.height * 4)): Uint8Array {
    const length = this.width * 4;
    const source = this.memory.bytes(this.address, this.stride * (this.height - 1) + length);
    if (length === this.stride) {
      target.set(source);
      return target;
    }
    for (let row = 0; row < this.height; row++) {
      target.set(source.subarray(row * this.stride, row * this.stride + length), row * length);
    }
    return target;
  }

  release() {
    for (const copy of this.smaller.values()) copy.release();
    this.smaller.clear();
    if (this.ownsPixels) this.memory.release(this.address);
  }
}

export function inFrame(
  content: Bitmap,
  { left, top, width, height }: Omit<Picture, 'version' | 'opaque' | 'content'>,
): Picture {
  if (content.width === width && content.height === height) return content;
  return { content, left, top, width, height, version: content.version, opaque: false };
}

/** For changes that leave transparent pixels as they are. */
export function changeContent(picture: Picture, change: (content: Bitmap) => Bitmap): Picture {
  const { content } = picture;
  const changed = change(content);
  return picture === content ? changed : inFrame(changed, picture);
}
