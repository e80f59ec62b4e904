import { startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { sleep } from 'util/time';

const jumps = 100;

/** The item is a red bar as high as the canvas, held by its middle. */
const bar = { width: 200, height: 1080 };
const left = 300;
const right = 1300;

const prepare = `(async () => {
  const get = name => sm.getResource(name);
  get('VideoSettingsService').setSettings({ fpsNum: 60, fpsDen: 1 });
  await get('EditorCommandsService').actions.return.executeCommand(
    'CreateNewItemCommand',
    get('ScenesService').views.activeSceneId,
    'Bar',
    'color_source',
    ${JSON.stringify({ color: 0xff0000ff, ...bar })},
    { initialTransform: { position: { x: ${left}, y: 0 } } },
  );
  addEventListener('mousemove', event => {
    globalThis.lastMove = performance.timeOrigin + event.timeStamp;
  }, true);
})()`;

/** Runs in the thread that paints the preview: notes when the screen gets a picture with the bar elsewhere. */
function watchBar() {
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

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1];

/** The bar jumps with the pointer that holds it; each time the page's own clock runs until the screen gets it. */
async function run() {
  const display = await startDisplay();
  const studio = new RunningStudio({ environment: display.environment });
  try {
    const preview = await Preview.find(studio);
    await studio.evaluate('main', prepare);
    await preview.shows(left + 100, 200, [255, 0, 0]);
    const painter = preview.page.workers().find(worker => worker.url().includes('/painter'))!;
    await painter.evaluate(watchBar);
    const takeTimes = () =>
      painter.evaluate(() => (globalThis as unknown as { takeTimes(): number[] }).takeTimes());

    const { mouse } = preview.page;
    const grip = preview.toPage(left + bar.width / 2, 400);
    await mouse.move(grip.x, grip.y);
    await mouse.down();
    const times: number[] = [];
    for (let jump = 0; jump < jumps; jump++) {
      await sleep(100 + Math.random() * 17);
      await takeTimes();
      const target = preview.toPage((jump % 2 ? left : right) + bar.width / 2, 400);
      await mouse.move(target.x, target.y);
      const [shown] = await waitFor('the bar', async () => {
        const seen = await takeTimes();
        return seen.length > 0 && seen;
      });
      times.push(shown - (await studio.evaluate<number>('main', 'lastMove')));
    }
    await mouse.up();
    times.sort((a, b) => a - b);
    return {
      figure: median(times),
      notes: [
        `the fastest of ${jumps}: ${times[0].toFixed(0)} ms, the slowest: ${times.at(-1)!.toFixed(0)} ms`,
      ],
    };
  } finally {
    await studio.closeAndRemoveData();
    await display.stop();
  }
}

export default { name: 'drag', goal: 50, unit: 'ms', run };
