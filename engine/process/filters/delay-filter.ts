/*
 * Stores copies of changed pictures with their times and gives back the newest that is at least as
 * old as the delay, or the oldest while none is. `apply` first stores, then drops what has been
 * overtaken, then renders if another copy is to be shown than before. The later steps rely on the
 * list holding at least one copy. A timer that `apply` keeps putting off empties the list when the
 * calls stop.
 */
import { type Bitmap, changeContent, type Picture } from '../compositor/bitmap';
import type { Surface } from '../compositor/compositor';
import { unmoved } from '../compositor/layers';
import { planarLength } from '../compositor/planar-length';
import type { EngineTime } from '../parts';
import { toWhole } from '../setting-values';
import type { CreateFilter } from './filter';

/** Longer delays of large pictures keep fewer of them. */
const mostBytes = 512 * 1024 * 1024;
/** When nobody has seen it for so long, what it keeps is of another time. */
const forgetsAfterMs = 500;

interface Kept {
  time: EngineTime;
  show(): Picture;
  release(): void;
}

/**
 * Shows the picture as it was a while ago. It begins with the present one, which stands until then.
 * What is folded to planar 4:2:0 takes less than half the room: cameras and films lose nothing, texts
 * would.
 */
const createDelay =
  (mostMs: number, folds: boolean): CreateFilter =>
  (settings, { compositor }) => {
    const { memory } = compositor;
    const delayMs = toWhole(settings.delay_ms, 0, mostMs, 0);
    const kept: Kept[] = [];
    let shown: Kept | null = null;
    let unfolded: Bitmap | null = null;
    let lastLook = '';
    const idle = setTimeout(forget, forgetsAfterMs).unref();

    function keepWhole(picture: Picture) {
      const { content } = picture;
      const surface = compositor.createSurface(content.width, content.height);
      compositor.compose(surface, [{ picture: content, matrix: unmoved }], { background: 0 });
      return {
        show: () => changeContent(picture, () => surface.bitmap),
        release: () => compositor.releaseSurface(surface),
      };
    }

    // `drawn` is used again for the next picture, so the planar bytes are copied to memory of
    // their own. Planar 4:2:0 has no alpha, which is why only opaque pictures come here.
    function keepFolded(picture: Picture, drawn: Surface) {
      const { width, height } = picture;
      compositor.compose(drawn, [{ picture, matrix: unmoved }], { planar: true });
      const length = planarLength(width, height);
      const address = memory.allocate(length + 64);
      memory.bytes(address, length).set(compositor.planarBytes(drawn));
      const show = () => {
        // One bitmap serves all folded copies, so showing one overwrites the one before. For a new
        // size it is created before the old one goes: if that throws, the old one is still valid.
        if (unfolded?.width !== width || unfolded.height !== height) {
          const created = compositor.createBitmap(width, height);
          unfolded?.release();
          unfolded = created;
        }
        compositor.unfold(address, unfolded);
        return unfolded;
      };
      return { show, release: () => memory.release(address) };
    }

    function forget() {
      for (const each of kept.splice(0)) each.release();
      // Otherwise a picture that stands still would pass for stored, and `apply` would find the
      // list empty.
      lastLook = '';
    }

    let result: Picture;
    return {
      apply(picture, { time, surface }) {
        if (delayMs === 0) return picture;
        idle.refresh();
        const { width, height, content } = picture;
        const look = [picture.version, picture.left, picture.top, width, height].join();
        const isFolded = folds && picture.opaque;
        const length = isFolded ? planarLength(width, height) : content.width * content.height * 4;
        const last = kept.at(-1);
        // Spaces the copies so that a whole delay of them fits into `mostBytes`. At 3840 x 2160
        // with 4 bytes a pixel and 500 ms, one is kept every 30.9 ms at most, about 16 in all.
        const isDue = !last || time - last.time >= (delayMs * length) / mostBytes;
        if (look !== lastLook && isDue) {
          const stored = isFolded
            ? keepFolded(picture, surface(width, height))
            : keepWhole(picture);
          kept.push({ time, ...stored });
          // Set only once storing has worked: a picture that failed or wasn't due yet is tried
          // again at the next call, even if it no longer changes.
          lastLook = look;
        }
        // With a delay of 100 and copies of 0, 50 and 200, at time 200 the first goes because that
        // of 50 is old enough; that of 200 has to wait.
        while (kept.length > 1 && kept[1].time <= time - delayMs) kept.shift()!.release();
        if (shown !== kept[0]) {
          result = kept[0].show();
          // Comes after `show`, so that a copy whose showing threw is tried again.
          shown = kept[0];
        }
        return result;
      },
      close() {
        clearTimeout(idle);
        forget();
        unfolded?.release();
      },
    };
  };

export const delay = createDelay(500, false);
export const videoDelay = createDelay(5000, true);
