import { randomUUID } from 'node:crypto';
import { closeSync, fstatSync, ftruncateSync, openSync, readSync, unlinkSync } from 'node:fs';
import { reply, type XServer } from 'util/desktop/x-server';
import type { Area } from 'util/rect';
import type { SharedMemory } from 'x11';

const wholePixels = 2;
const allPlanes = 0xffffffff;
const blockSize = 512;
/** There may be room in memory again by then. */
const againAfterMs = 10_000;

export interface FetchedPixels {
  depth: number;
  /** Rows without padding. Valid until the next fetch. */
  copyTo(target: Uint8Array): void;
}

interface Segment {
  id: number;
  file: number;
  length: number;
}

/**
 * Gets pixels from the X server through a file in memory that both have open. Where that can't be had,
 * as on a remote display or while that memory is full, they come over the connection.
 */
export class PixelFetcher {
  private segment: Segment | null = null;
  /** No file before this time. */
  private fullUntil = 0;

  constructor(
    private readonly server: XServer,
    private shared: SharedMemory | null,
  ) {}

  /** Makes room for a picture of that size. */
  async prepare({ width, height }: Area) {
    const { shared } = this;
    const length = width * height * 4;
    if (!shared || length <= (this.segment?.length ?? 0)) return;
    this.detach();
    if (performance.now() < this.fullUntil) return;
    try {
      const path = `/dev/shm/tarvo-${randomUUID()}`;
      const segment = {
        id: this.server.client.AllocID(),
        file: openSync(path, 'wx+', 0o600),
        length,
      };
      this.segment = segment;
      unlinkSync(path);
      ftruncateSync(segment.file, length);
      await reply<void>(done => shared.AttachFd(segment.id, segment.file, false, done));
    } catch {
      this.close();
      this.shared = null;
    }
  }

  /** The request is under way when this returns. Rejects once when the memory turns out to be full. */
  async fetch(drawable: number, { x, y, width, height }: Area): Promise<FetchedPixels> {
    const { shared, segment } = this;
    if (shared && segment) {
      const { depth } = await reply<{ depth: number }>(done =>
        shared.GetImage(drawable, x, y, width, height, allPlanes, wholePixels, segment.id, 0, done),
      );
      // The X server says nothing of what it couldn't write, and writes no more into that file.
      if (fstatSync(segment.file).blocks * blockSize < width * height * 4) {
        this.detach();
        this.fullUntil = performance.now() + againAfterMs;
        throw new Error('There is no room for pictures in /dev/shm');
      }
      return { depth, copyTo: target => readSync(segment.file, target, 0, target.length, 0) };
    }
    const { depth, data } = await reply<{ depth: number; data: Buffer }>(done =>
      this.server.client.GetImage(wholePixels, drawable, x, y, width, height, allPlanes, done),
    );
    return { depth, copyTo: target => target.set(data.subarray(0, target.length)) };
  }

  close() {
    if (this.segment) closeSync(this.segment.file);
    this.segment = null;
  }

  private detach() {
    if (this.segment) this.shared?.Detach(this.segment.id);
    this.close();
  }
}
