import type { Readable } from 'node:stream';
import type { PixelMemory } from '../compositor/pixel-memory';

/** Cuts a command's output into pictures of one length, and keeps them until they are due. */
export class FrameQueue {
  /** How many pictures have come so far. */
  count = 0;
  private readonly ready: number[] = [];
  private readonly spare: number[] = [];
  private filling = 0;
  private filled = 0;
  private rest: Buffer | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly stream: Readable,
    private readonly length: number,
    private limit: number,
    private readonly onFrame: () => void = () => {},
  ) {
    stream.on('data', (data: Buffer) => {
      // When a command ends, its last output comes although the stream was paused.
      if (this.rest) this.rest = Buffer.concat([this.rest, data]);
      else this.take(data);
    });
  }

  get waiting(): number {
    return this.ready.length;
  }

  /** The command waits while that many pictures do. */
  setLimit(limit: number) {
    this.limit = limit;
    this.goOn();
  }

  /** Address of the oldest picture; give it back when it has been used. */
  next(): number | null {
    return this.ready.shift() ?? null;
  }

  giveBack(address: number) {
    if (this.spare.length + this.ready.length < 4) this.spare.push(address);
    else this.memory.release(address);
    this.goOn();
  }

  close() {
    this.stream.removeAllListeners('data');
    for (const address of [...this.ready, ...this.spare, this.filling]) {
      if (address) this.memory.release(address);
    }
    this.ready.length = 0;
    this.spare.length = 0;
    this.filling = 0;
    this.rest = null;
  }

  private goOn() {
    if (this.ready.length >= this.limit || !this.stream.isPaused()) return;
    const { rest } = this;
    this.rest = null;
    if (rest) this.take(rest);
    if (!this.rest) this.stream.resume();
  }

  private take(data: Buffer) {
    for (let from = 0; from < data.length; ) {
      if (this.ready.length >= this.limit) {
        this.rest = data.subarray(from);
        this.stream.pause();
        return;
      }
      // Some vectors are read a little past the end.
      this.filling ||= this.spare.pop() ?? this.memory.allocate(this.length + 64);
      const part = data.subarray(from, from + this.length - this.filled);
      this.memory.bytes(this.filling + this.filled, part.length).set(part);
      from += part.length;
      this.filled += part.length;
      if (this.filled < this.length) continue;
      this.ready.push(this.filling);
      this.filling = 0;
      this.filled = 0;
      this.count++;
      this.onFrame();
    }
  }
}
