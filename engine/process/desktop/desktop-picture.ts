import { sleep } from 'util/time';
import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { FrameTimes } from '../pictures/clock';
import { type Grabbed, Grabber } from './grabber';
import type { OpenSubject } from './subjects';

/** A picture is grabbed this long before its frame: any earlier, and it would be behind its sound. */
const leadMs = 13;
/**
 * When nothing was drawn by then, the grab waits for it. A game of the canvas's own rate that draws
 * just about that moment would otherwise lose every other picture. Not all drivers tell when they
 * draw, so the grab comes this long before its frame in any case.
 */
const leastLeadMs = 6;
/** A picture that no frame has asked for is replaced after this time. */
const staleMs = 100;
/** With no picture after this time, the subject is minimized. */
const patienceMs = 500;
const againAfterMs = 3000;

export interface DesktopPictureEvents {
  onSize(width: number, height: number): void;
  /** There is no picture until the next `onSize`. */
  onMissing(reason: string): void;
}

/** A screen or a window, with a new picture for each frame. The last one stays while none can be had. */
export class DesktopPicture {
  withCursor = true;
  private bitmap: Bitmap | null = null;
  private newest: (Grabbed & { time: number }) | null = null;
  /** As the events last told it. */
  private size: string | null = null;
  private run: AbortController | null = null;

  constructor(
    private readonly compositor: Compositor,
    private readonly frames: FrameTimes,
    private readonly subject: OpenSubject,
    private readonly events: DesktopPictureEvents,
  ) {}

  start() {
    if (this.run) return;
    this.run = new AbortController();
    void this.keepCapturing(this.run.signal);
  }

  stop() {
    this.run?.abort();
    this.run = null;
    this.newest = null;
  }

  picture(): Bitmap | null {
    const { newest, compositor } = this;
    if (!newest) return this.bitmap;
    this.newest = null;
    const { width, height } = newest;
    if (this.bitmap?.width !== width || this.bitmap.height !== height) {
      this.releaseBitmap();
      this.bitmap = compositor.createBitmap(width, height);
    }
    compositor.takeScreenPixels(this.bitmap, newest.copyTo);
    return this.bitmap;
  }

  close() {
    this.stop();
    this.releaseBitmap();
  }

  private releaseBitmap() {
    this.bitmap?.release();
    this.bitmap = null;
  }

  private async keepCapturing(signal: AbortSignal) {
    while (!signal.aborted) {
      let grabber: Grabber | undefined;
      try {
        grabber = await Grabber.open(this.subject);
        await this.capture(grabber, signal);
      } catch (error) {
        if (!signal.aborted) this.miss((error as Error).message);
      }
      grabber?.close();
      if (!signal.aborted) await sleep(againAfterMs);
    }
  }

  private async capture(grabber: Grabber, signal: AbortSignal) {
    const start = performance.now();
    for (let due = start; !signal.aborted; ) {
      due = this.frames.nextAfter(Math.max(due, performance.now()));
      await sleep(due - leadMs - performance.now());
      if (this.newest && performance.now() - this.newest.time < staleMs) continue;
      await grabber.change(due - leastLeadMs - performance.now());
      if (signal.aborted) return;
      this.newest = null;
      const grabbed = await grabber.grab(this.withCursor);
      if (signal.aborted) return;
      if (grabbed) this.take(grabbed);
      else if (!grabber.isThere) this.miss('It is not there');
      else if (!this.bitmap && due - start > patienceMs) this.miss('It is minimized');
    }
  }

  private take(grabbed: Grabbed) {
    this.newest = { ...grabbed, time: performance.now() };
    const size = `${grabbed.width}x${grabbed.height}`;
    if (size !== this.size) this.events.onSize(grabbed.width, grabbed.height);
    this.size = size;
  }

  private miss(reason: string) {
    this.newest = null;
    this.releaseBitmap();
    if (this.size !== '') this.events.onMissing(reason);
    this.size = '';
  }
}
