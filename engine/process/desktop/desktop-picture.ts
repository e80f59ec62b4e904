import { settlesWithin, sleep, timeUntil } from 'util/time';
import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { EngineTime } from '../parts';
import type { FrameTimes } from '../pictures/clock';
import type { Grabbed, Grabber, OpenGrabber } from './grabber';

/** A picture is grabbed this long before its frame: any earlier, and it would be behind its sound. */
const leadMs = 13;
/**
 * When nothing was drawn by then, the grab waits for it until this long before its frame. On a fast canvas it goes
 * on waiting until the next frame's turn: else a game of the same rate would lose pictures whenever it draws about
 * when the engine looks. On a slow one, a picture that comes too late for its frame would be too old for the next.
 * Nor does a cursor wait any longer that moves over what stands still: it would stutter.
 */
const leastLeadMs = 6;
/**
 * Once a picture has come too late for its frame, each waits a frame longer, and the next delay costs
 * none. One that is older than this gives way to the next.
 */
const longestWaitMs = 35;
/** While no frame asks for pictures, they are grabbed only this often. */
const idleMs = 100;
/** So often a subject is looked at that stands still, as far as the X server tells. */
const stillMs = 500;
/** While it moves, only one of so many pictures is compared with the next one. */
const comparedEvery = 60;
/** With no picture after this time, the subject is minimized. */
const patienceMs = 500;
/** A standstill of the engine counts as one look, however long it was: nobody could ask meanwhile. */
const longestLookMs = 50;
const againAfterMs = 3000;

interface DesktopPictureEvents {
  onSize(width: number, height: number): void;
  /** There is no new picture until the next `onSize`. The last one stays until `forget` is called. */
  onMissing(reason: string): void;
}

/** A screen or a window, with a new picture for each frame. The last one stays while none can be had. */
export class DesktopPicture {
  withCursor = true;
  private bitmap: Bitmap | null = null;
  /** At most two, oldest first. */
  private waiting: (Grabbed & { time: EngineTime })[] = [];
  private askedAt: EngineTime = 0;
  /** As the looks at the subject count it, since a frame last asked for a picture. */
  private idleFor = 0;
  /** The picture in the bitmap as it was grabbed, when the next one is compared with it. */
  private still: Buffer | null = null;
  private shownPictures = 0;
  /** As the events last told it. */
  private size: string | null = null;
  private run: AbortController | null = null;

  constructor(
    private readonly compositor: Compositor,
    private readonly frames: FrameTimes,
    private readonly openGrabber: OpenGrabber,
    private readonly events: DesktopPictureEvents,
  ) {}

  start() {
    if (this.run) return;
    this.run = new AbortController();
    void this.keepCapturing(this.run.signal);
  }

  /** What it held by then is nobody's business at the next start. */
  stop() {
    this.halt();
    this.forget();
  }

  /** The last picture stays, and no new one comes. */
  halt() {
    this.run?.abort();
    this.run = null;
    this.waiting = [];
  }

  /** Takes the last picture away. */
  forget() {
    this.bitmap?.release();
    this.bitmap = null;
    this.still = null;
  }

  picture(time: EngineTime): Bitmap | null {
    const { waiting, compositor } = this;
    // Outputs and previews all ask for the same frame.
    if (time === this.askedAt) return this.bitmap;
    this.askedAt = time;
    this.idleFor = 0;
    if (waiting.length > 1 && time - waiting[0].time > longestWaitMs) waiting.shift();
    const next = waiting.shift();
    if (!next) return this.bitmap;
    const { width, height } = next;
    if (this.bitmap?.width !== width || this.bitmap.height !== height) {
      this.forget();
      this.bitmap = compositor.createBitmap(width, height);
    }
    try {
      this.show(next, this.bitmap);
    } catch (error) {
      // It would show whatever lies there.
      this.forget();
      throw error;
    }
    return this.bitmap;
  }

  /**
   * A picture that is the same as the last one is no new one: nothing has to be drawn again. The studio
   * lies on a screen itself, where a preview that is drawn anew would count as a change of that screen.
   */
  private show({ width, height, copyTo }: Grabbed, bitmap: Bitmap) {
    if (!this.still && ++this.shownPictures % comparedEvery > 0) {
      this.compositor.takeScreenPixels(bitmap, copyTo);
      return;
    }
    const pixels = Buffer.allocUnsafeSlow(width * height * 4);
    copyTo(pixels);
    if (this.still?.equals(pixels)) return;
    this.still = this.still ? null : pixels;
    this.compositor.takeScreenPixels(bitmap, target => target.set(pixels));
  }

  private async keepCapturing(signal: AbortSignal) {
    while (!signal.aborted) {
      let grabber: Grabber | undefined;
      try {
        const opening = this.openGrabber(this.withCursor);
        if (!(await settlesWithin(againAfterMs, opening)) && !signal.aborted)
          this.miss('The desktop has not given it yet');
        grabber = await opening;
        await this.capture(grabber, signal);
      } catch (error) {
        if (!signal.aborted) this.miss((error as Error).message);
      }
      grabber?.close();
      if (!signal.aborted) await sleep(againAfterMs);
    }
  }

  private async capture(grabber: Grabber, signal: AbortSignal) {
    let unseenFor = 0;
    let triedAt = 0;
    /** Frames for which something was drawn, up to the last one. */
    let drawnInARow = 0;
    for (let due = performance.now(); !signal.aborted; ) {
      const before = due;
      due = this.frames.nextAfter(Math.max(due, performance.now()));
      await sleep(timeUntil(due - leadMs));
      const look = Math.min(due - before, longestLookMs);
      this.idleFor += look;
      unseenFor += look;
      const isIdle = this.idleFor > idleMs;
      if (isIdle && due - triedAt < idleMs) continue;
      const nextDue = this.frames.nextAfter(due);
      const isFast = 2 * (nextDue - due) < longestWaitMs;
      await grabber.change(timeUntil(due - leastLeadMs));
      let hasCursorMoved = false;
      if (grabber.tellsChanges && !grabber.hasChanged) {
        const isPlaying = isFast && drawnInARow > 1;
        hasCursorMoved = this.withCursor && !isPlaying && (await grabber.hasCursorMoved());
        if (isFast && !hasCursorMoved) await grabber.change(timeUntil(nextDue - leadMs));
      }
      drawnInARow = grabber.hasChanged ? drawnInARow + 1 : 0;
      if (signal.aborted) return;
      // While nothing moves, the pictures that wait are used up.
      if (!isIdle && this.waiting.length > 0 && !grabber.hasChanged) continue;
      const isStill = grabber.tellsChanges && !grabber.hasChanged && due - triedAt < stillMs;
      const hasPicture = isIdle ? this.waiting.length > 0 : this.bitmap !== null;
      if (isStill && hasPicture && !hasCursorMoved) continue;
      if (this.waiting.length > 1) this.waiting.shift();
      triedAt = performance.now();
      const grabbed = await grabber.grab(this.withCursor);
      if (signal.aborted) return;
      if (grabbed) {
        this.take(grabbed, triedAt);
        unseenFor = 0;
      } else if (!grabber.isThere) this.miss('It is not there');
      else if ((isIdle || !this.bitmap) && unseenFor > patienceMs) {
        this.miss('It is minimized');
      }
    }
  }

  private take(grabbed: Grabbed, time: EngineTime) {
    this.waiting.push({ ...grabbed, time });
    const size = `${grabbed.width}x${grabbed.height}`;
    if (size !== this.size) this.events.onSize(grabbed.width, grabbed.height);
    this.size = size;
  }

  private miss(reason: string) {
    this.waiting = [];
    if (this.size !== '') this.events.onMissing(reason);
    this.size = '';
  }
}
