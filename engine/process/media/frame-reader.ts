import type { Readable } from 'node:stream';

/**
 * Cuts a command's output into pictures of one length and writes them where there is room. The
 * command waits while there is none.
 */
export class FrameReader {
  private readonly places: number[] = [];
  private filling = 0;
  private filled = 0;
  private rest: Buffer | null = null;

  constructor(
    private readonly memory: WebAssembly.Memory,
    private readonly stream: Readable,
    private readonly length: number,
    private readonly onFrame: (address: number) => void,
  ) {
    stream.pause();
    stream.on('data', (data: Buffer) => {
      // When a command ends, its last output comes although the stream was paused.
      if (this.rest) this.rest = Buffer.concat([this.rest, data]);
      else this.take(data);
    });
    stream.pause();
  }

  /** Room for one more picture. */
  addPlace(address: number) {
    this.places.push(address);
    const { rest } = this;
    this.rest = null;
    if (rest) this.take(rest);
    if (!this.rest && this.places.length > 0) this.stream.resume();
  }

  private take(data: Buffer) {
    for (let from = 0; from < data.length; ) {
      this.filling ||= this.places.shift() ?? 0;
      if (!this.filling) {
        this.rest = data.subarray(from);
        this.stream.pause();
        return;
      }
      const part = data.subarray(from, from + this.length - this.filled);
      new Uint8Array(this.memory.buffer, this.filling + this.filled, part.length).set(part);
      from += part.length;
      this.filled += part.length;
      if (this.filled < this.length) continue;
      this.onFrame(this.filling);
      this.filling = 0;
      this.filled = 0;
    }
  }
}
