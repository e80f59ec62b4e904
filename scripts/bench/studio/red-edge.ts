import type { Preview } from 'test/helpers/preview';
import { waitFor } from 'test/helpers/studio';

/** Runs in the thread that paints the preview: notes when the screen gets a picture whose red begins elsewhere. */
function watchPictures() {
  const { prototype } = OffscreenCanvasRenderingContext2D;
  const paint = prototype.putImageData as (picture: ImageData, ...place: number[]) => void;
  const times: number[] = [];
  let last = 0;
  prototype.putImageData = function (picture: ImageData, ...place: number[]) {
    paint.call(this, picture, ...place);
    const { width, height, data } = picture;
    const middle = width * (height >> 1) * 4;
    let edge = 0;
    while (edge < width && (data[middle + edge * 4] < 200 || data[middle + edge * 4 + 1] > 50))
      edge++;
    if (edge === last) return;
    last = edge;
    requestAnimationFrame(() => times.push(performance.timeOrigin + performance.now()));
  };
  Object.assign(globalThis, { takeTimes: () => times.splice(0) });
}

/**
 * Gives a function that carries out a change which moves or removes what is red in the middle of the
 * preview, and answers at what time the screen got it.
 */
export async function watchRedEdge(preview: Preview) {
  const painter = preview.page.workers().find(worker => worker.url().includes('/painter'))!;
  await painter.evaluate(watchPictures);
  const takeTimes = () =>
    painter.evaluate(() => (globalThis as unknown as { takeTimes(): number[] }).takeTimes());
  return async (change: () => unknown): Promise<number> => {
    await takeTimes();
    await change();
    return waitFor('the change', async () => (await takeTimes())[0]);
  };
}
