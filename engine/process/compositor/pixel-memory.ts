/**
 * The one memory that the compositor's threads share with this process. WebAssembly memory can only
 * grow, so freed pieces are joined and taken again.
 */
import { Worker } from 'node:worker_threads';

const pageBytes = 65536;
/** The compositor is compiled for these two sizes; the system backs only what is used. */
const initialPages = 1024;
const mostPages = 65536;
const leastGrowth = 512;
/** Above this, pictures that nobody sees are given up before the memory grows. */
const comfortableBytes = 1024 * 1024 * 1024;
/** Below lie the words that control the threads. */
const firstAddress = 8192;
const alignment = 64;

interface Piece {
  address: number;
  size: number;
}

export class PixelMemory {
  readonly memory = new WebAssembly.Memory({
    initial: initialPages,
    maximum: mostPages,
    shared: true,
  });
  /** By address, never two side by side. */
  private free: Piece[] = [
    { address: firstAddress, size: initialPages * pageBytes - firstAddress },
  ];
  private taken = new Map<number, number>();
  /** Pieces that are free as soon as nobody reads them any more. */
  private stillRead = new Map<number, Int32Array>();

  private isPrepared = false;

  /** Set by whoever keeps pictures that can be loaded again. */
  makeRoom = () => {};

  get bytesInUse(): number {
    let sum = 0;
    for (const size of this.taken.values()) sum += size;
    return sum;
  }

  /** Whether there is room for what may never be seen. */
  hasSpare(byteLength: number): boolean {
    return this.bytesInUse + byteLength < comfortableBytes / 2;
  }

  allocate(byteLength: number): number {
    for (const [address, readers] of this.stillRead) this.releaseUnread(address, readers);
    const size = Math.ceil(byteLength / alignment) * alignment;
    let best = this.smallestFor(size);
    if (!best && this.memory.buffer.byteLength + size > comfortableBytes) {
      this.makeRoom();
      best = this.smallestFor(size);
    }
    if (!best) {
      this.grow(size);
      best = this.smallestFor(size)!;
    }
    const { address } = best;
    best.address += size;
    best.size -= size;
    if (best.size === 0) this.free.splice(this.free.indexOf(best), 1);
    this.taken.set(address, size);
    return address;
  }

  release(address: number) {
    const size = this.taken.get(address);
    if (size === undefined) return;
    this.taken.delete(address);
    this.giveBack({ address, size });
  }

  /** Once `readers`, which other threads count down, is 0. */
  releaseUnread(address: number, readers: Int32Array) {
    if (Atomics.load(readers, 0) > 0) {
      this.stillRead.set(address, readers);
    } else {
      this.stillRead.delete(address);
      this.release(address);
    }
  }

  /**
   * The first touch of a page can take longer than to draw on it. A thread that soon ends goes ahead through
   * so much of what is free, and changes nothing there: it can be taken meanwhile.
   */
  prepare(byteLength: number) {
    if (this.isPrepared || !this.hasSpare(byteLength)) return;
    this.isPrepared = true;
    const address = this.allocate(byteLength);
    this.release(address);
    const words = new Int32Array(this.memory.buffer, address, Math.floor(byteLength / 4));
    const touch = `const words = require('node:worker_threads').workerData;
      for (let at = 0; at < words.length; at += 1024) Atomics.or(words, at, 0);`;
    new Worker(touch, { eval: true, workerData: words }).unref();
  }

  bytes(address: number, length: number): Uint8Array {
    return new Uint8Array(this.memory.buffer, address, length);
  }

  private smallestFor(size: number): Piece | undefined {
    let best: Piece | undefined;
    for (const piece of this.free) {
      if (piece.size >= size && (!best || piece.size < best.size)) best = piece;
    }
    return best;
  }

  private grow(size: number) {
    const end = this.memory.buffer.byteLength;
    const pages = Math.max(
      Math.ceil(size / pageBytes),
      Math.min(leastGrowth, mostPages - end / pageBytes),
    );
    try {
      this.memory.grow(pages);
    } catch {
      throw new Error(`No memory is left for a picture of ${Math.ceil(size / 1e6)} MB`);
    }
    this.giveBack({ address: end, size: pages * pageBytes });
  }

  private giveBack(piece: Piece) {
    let index = this.free.findIndex(other => other.address > piece.address);
    if (index < 0) index = this.free.length;
    const before = this.free[index - 1];
    const after = this.free[index];
    if (after && piece.address + piece.size === after.address) {
      piece.size += after.size;
      this.free.splice(index, 1);
    }
    if (before && before.address + before.size === piece.address) before.size += piece.size;
    else this.free.splice(index, 0, piece);
  }
}
