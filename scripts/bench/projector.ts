/*
 * Opens a projector in the studio, makes it fill the screen and counts the pictures its painting
 * worker draws while a film plays. The counting function runs inside that worker and returns its
 * totals here. The figure is the number of screen frames per second that received a picture of the
 * full size.
 */
import { startDisplay } from 'test/helpers/display';
import { showExampleScene } from 'test/helpers/example-scene';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { sleep } from 'util/time';

/**
 * Long enough to average over: 580 frames with a picture in 20 s give 29 a second, which is the
 * goal.
 */
const seconds = 20;

interface Counts {
  /** Pictures of the full size. */
  painted: number;
  /** Those of them that had a frame of the screen to themselves. */
  shown: number;
}

/** Runs in the thread that paints the projector. */
async function countPictures(milliseconds: number): Promise<Counts> {
  const { prototype } = OffscreenCanvasRenderingContext2D;
  const paint = prototype.putImageData as (picture: ImageData, ...place: number[]) => void;
  const frames = new Set<number>();
  let painted = 0;
  // Replaced on the prototype, so it also counts for contexts that already exist in the worker.
  // The picture is painted first, as before.
  prototype.putImageData = function (picture: ImageData, ...place: number[]) {
    paint.call(this, picture, ...place);
    if (picture.width !== 1920 || picture.height !== 1080) return;
    painted++;
    // Callbacks that run in the same frame get the same time, and the set keeps it once. Three
    // pictures over two frames give 3 painted but 2 shown.
    requestAnimationFrame(time => frames.add(time));
  };
  await new Promise(resolve => setTimeout(resolve, milliseconds));
  return { painted, shown: frames.size };
}

/** A scene with a film at 30 frames a second fills a screen of 1920x1080. */
async function run() {
  const display = await startDisplay();
  const studio = new RunningStudio({ environment: display.environment });
  let removeFiles = () => {};
  try {
    await Preview.find(studio);
    await studio.evaluate(
      'main',
      `sm.getResource('VideoSettingsService').setSettings({ fpsNum: 30, fpsDen: 1 })`,
    );
    removeFiles = await showExampleScene(studio);
    const windowId = await studio.evaluate<string>(
      'main',
      `sm.getResource('ProjectorService').createProjector(0)`,
    );
    const page = await studio.page(windowId);
    await page.getByRole('button', { name: 'Fullscreen Display 1' }).click();
    // Full screen takes effect some time after the click, and smaller pictures wouldn't be
    // counted.
    await waitFor('the full size', () => studio.evaluate(windowId, 'innerHeight === 1080'));
    await sleep(2000);
    const painter = page.workers().find(worker => worker.url().includes('/painter'))!;
    // The function is sent to the worker as text, so it can't use this module's variables and gets
    // the duration as an argument.
    const { painted, shown } = await painter.evaluate(countPictures, seconds * 1000);
    return {
      figure: shown / seconds,
      notes: [
        `${painted} pictures of 1920x1080 painted in ${seconds} s, ${shown} in a frame of their own`,
      ],
    };
  } finally {
    await studio.closeAndRemoveData();
    await display.stop();
    removeFiles();
  }
}

export default { name: 'projector', goal: 29, unit: 'frames/s', run };
