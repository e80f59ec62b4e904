import type { Bitmap } from '../compositor/bitmap';
import type { Surface } from '../compositor/compositor';
import { unmoved } from '../compositor/layers';
import type { EngineTime } from '../parts';
import { toWhole } from '../setting-values';
import type { CreateFilter } from './filter';

/** Longer delays of large pictures keep fewer of them. */
const mostBytes = 512 * 1024 * 1024;
/** When nobody has seen it for so long, what it keeps is of another time. */
const forgetsAfterMs = 500;

interface Kept {
  surface: Surface;
  time: EngineTime;
}

/** Shows the picture as it was a while ago. It begins with the present one, which stands until then. */
export const delay: CreateFilter = (settings, { compositor }) => {
  const delayMs = toWhole(settings.delay_ms, 0, 20_000, 0);
  const kept: Kept[] = [];
  const spare: Surface[] = [];
  let lastVersion = 0;
  let seenAt = 0;

  function keep(picture: Bitmap, time: EngineTime) {
    const most = Math.max(2, Math.floor(mostBytes / (picture.width * picture.height * 4)));
    const last = kept.at(-1);
    const isChanged = picture.version !== lastVersion;
    if (!isChanged || (last && time - last.time < delayMs / most)) return;
    lastVersion = picture.version;
    let surface = spare.pop();
    const { width = 0, height = 0 } = surface?.bitmap ?? {};
    if (!surface || width !== picture.width || height !== picture.height) {
      if (surface) compositor.releaseSurface(surface);
      surface = compositor.createSurface(picture.width, picture.height);
    }
    compositor.compose(surface, [{ picture, matrix: unmoved }], { background: 0 });
    surface.bitmap.opaque = picture.opaque;
    kept.push({ surface, time });
  }

  return {
    apply(picture, { time }) {
      if (delayMs === 0) return picture;
      if (time - seenAt > forgetsAfterMs) {
        spare.push(...kept.splice(0).map(each => each.surface));
        lastVersion = 0;
      }
      seenAt = time;
      keep(picture, time);
      while (kept.length > 1 && kept[1].time <= time - delayMs) spare.push(kept.shift()!.surface);
      return kept[0].surface.bitmap;
    },
    close() {
      for (const surface of [...kept.map(each => each.surface), ...spare]) {
        compositor.releaseSurface(surface);
      }
    },
  };
};
