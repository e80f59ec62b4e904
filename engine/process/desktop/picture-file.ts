import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

/** Stays readable until it is closed, although the file may have no name any more. */
export class PictureFile {
  private constructor(
    private readonly file: number,
    readonly length: number,
    readonly width: number,
    readonly height: number,
  ) {}

  /** Null for one that has given way to newer ones. */
  static open(path: string, { width, height }: { width: number; height: number }) {
    let file: number;
    try {
      file = openSync(path, 'r');
    } catch {
      return null;
    }
    return new PictureFile(file, fstatSync(file).size, width, height);
  }

  /** The file is of that size indeed. */
  get isWhole(): boolean {
    return Number.isInteger(this.step) && this.step >= this.width * 4;
  }

  copyTo(target: Uint8Array) {
    const { file, step, width, height } = this;
    const row = width * 4;
    if (step === row) readSync(file, target, 0, target.length, 0);
    else for (let y = 0; y < height; y++) readSync(file, target, y * row, row, y * step);
  }

  close() {
    closeSync(this.file);
  }

  /** From one row to the next. Those of a graphics card may end with a filler. */
  private get step() {
    return this.length / this.height;
  }
}
