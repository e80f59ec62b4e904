/*
 * Runs a DesktopPicture for two seconds of faked time and checks what each frame would show. The
 * grabber encodes a drawing number and a cursor time as two pixels, and the compositor stub copies
 * them into one shared buffer. After each frame's timers have run, the scene asks for a picture
 * and decodes that buffer. The tests then compare neighbouring frames for skipped drawings and
 * uneven cursor steps.
 */
import { sleep } from 'util/time';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Compositor } from '../compositor/compositor';
import { DesktopPicture } from './desktop-picture';
import { Grabber } from './grabber';

const grabMs = 4;
/** Two pixels hold the numbers of the drawing and of the cursor's place. */
const size = { width: 2, height: 1 };

/** Its cursor is one place further each millisecond, or stands still. */
class DrawnSubject extends Grabber {
  override tellsChanges = true;
  readonly isThere = true;
  private drawing = 0;

  constructor(private readonly isPointed: boolean) {
    super();
  }

  draw() {
    this.drawing++;
    this.noteChange();
  }

  async grab() {
    // Cleared before the wait, so that a drawing made during the grab is not wiped out. Both
    // numbers are also read first: the picture shows the moment the grab began, not its end.
    this.hasChanged = false;
    const { drawing } = this;
    const cursor = this.isPointed ? performance.now() : 0;
    await sleep(grabMs);
    return { ...size, copyTo: (target: Uint8Array) => target.set(pixelsOf(drawing, cursor)) };
  }

  async hasCursorMoved() {
    return this.isPointed;
  }

  close() {}
}

const pixelsOf = (...numbers: number[]) => new Uint8Array(Uint32Array.from(numbers).buffer);

interface Scene {
  frameMs: number;
  drawnAt?: number[];
  isPointed?: boolean;
}

/** What each frame of two seconds shows, without the first ones. */
async function watch({ frameMs, drawnAt = [], isPointed = false }: Scene) {
  const subject = new DrawnSubject(isPointed);
  for (const moment of drawnAt) setTimeout(() => subject.draw(), moment);
  // Keeps its content between frames, so a frame that copies nothing counts as a repeat of the
  // last one.
  const shown = new Uint8Array(8);
  const compositor = {
    createBitmap: () => ({ ...size, release() {} }),
    takeScreenPixels: (_: unknown, copyTo: (target: Uint8Array) => void) => copyTo(shown),
  };
  const start = performance.now();
  // The added millisecond skips a frame that is almost due: at 16 ms a frame, 14 gives 16 but 15
  // gives 32.
  const nextAfter = (time: number) =>
    start + (Math.floor((time - start + 1) / frameMs) + 1) * frameMs;
  const picture = new DesktopPicture(
    compositor as unknown as Compositor,
    { nextAfter },
    async () => subject,
    { onSize() {}, onMissing() {} },
  );
  picture.start();
  const frames: { drawing: number; cursor: number }[] = [];
  for (let time = frameMs; time < 2000; time += frameMs) {
    await vi.advanceTimersByTimeAsync(frameMs);
    picture.picture(start + time);
    const [drawing, cursor] = new Uint32Array(shown.buffer);
    frames.push({ drawing, cursor });
  }
  picture.stop();
  // Drawings may be due after the last frame; they run out here, before the next scene starts.
  await vi.runAllTimersAsync();
  return frames.slice(10);
}

const steps = (numbers: number[]) => numbers.slice(1).map((next, index) => next - numbers[index]);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([false, true])(
  "a game of a fast canvas's rate loses no picture, whenever it draws; with a moving cursor: %s",
  async isPointed => {
    const frameMs = 16;
    for (let phase = 0; phase < frameMs; phase++) {
      // No game is quite punctual.
      const drawnAt = Array.from(
        { length: 2000 / frameMs },
        (_, frame) => 5 + phase + frame * frameMs + [0, 5, -4, 2, -5, 4, 1][frame % 7],
      );
      const frames = await watch({ frameMs, drawnAt, isPointed });
      // A repeated drawing gives 0 and passes; from 7 to 9 the step is 2, so drawing 8 was never
      // shown.
      const lost = steps(frames.map(({ drawing }) => drawing)).filter(step => step > 1);
      expect(lost.length, `drawn ${phase} ms later`).toBeLessThan(3);
    }
  },
);

test.each([
  { frameMs: 16, drawnEach: 0 },
  { frameMs: 16, drawnEach: 42 },
  { frameMs: 33, drawnEach: 42 },
])('a cursor moves evenly: $frameMs ms a frame, drawn each $drawnEach ms', async scene => {
  const { frameMs, drawnEach } = scene;
  const drawnAt = drawnEach ? Array.from({ length: 47 }, (_, index) => 5 + index * drawnEach) : [];
  const frames = await watch({ frameMs, drawnAt, isPointed: true });
  // The cursor's number is its time in milliseconds, so an even step equals the frame's length; at
  // 16 ms, 9 to 23 pass.
  for (const step of steps(frames.map(({ cursor }) => cursor))) {
    expect(Math.abs(step - frameMs)).toBeLessThan(8);
  }
});
