import type { Bitmap } from '../compositor/bitmap';
import type { Surface } from '../compositor/compositor';
import { unmoved } from '../compositor/layers';
import type { EngineTime } from '../parts';
import { toWhole } from '../setting-values';
import type { CreateFilter } from './filter';

/** Longer delays of large pictures keep fewer of them. */
const mostBytes = 512 * 1024 * 1024;

interface Kept {
  surface: Surface;
  time: EngineTime;
}

/** Shows the picture as it was a while ago. */
export const delay: CreateFilter = (settings, { compositor }) => {
  const delayMs = toWhole(settings.delay_ms, 0, 20_000, 0);
  const kept: Kept[] = [];
  const spare: Surface[] = [];
  let lastVersion = 0;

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
    apply(picture, { time, surface }) {
      if (delayMs === 0) return picture;
      keep(picture, time);
      while (kept.length > 1 && kept[1].time <= time - delayMs) spare.push(kept.shift()!.surface);
      const oldest = kept[0];
      if (oldest && oldest.time <= time - delayMs) return oldest.surface.bitmap;
      // Nothing is that old yet.
      const empty = surface(picture.width, picture.height);
      compositor.compose(empty, [], { background: 0 });
      return empty.bitmap;
    },
    close() {
      for (const surface of [...kept.map(each => each.surface), ...spare]) {
        compositor.releaseSurface(surface);
      }
    },
  };
};
