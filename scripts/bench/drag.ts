/*
 * Measures how long a dragged item takes to follow the pointer on the screen while the studio
 * records. A script evaluated in the studio makes the bar, starts the recording and keeps the time
 * of the latest mouse move. Each jump then subtracts that time from the moment at which the
 * preview's red edge was seen to change, and the median of all jumps is the figure.
 */
import { startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { sleep } from 'util/time';
import { median } from './studio/median';
import { watchRedEdge } from './studio/red-edge';

const jumps = 100;

/** The item is a red bar as high as the canvas, held by its middle. */
const bar = { width: 200, height: 1080 };
const left = 300;
const right = 1300;

const output = { outputWidth: 1920, outputHeight: 1080, fpsNum: 60, fpsDen: 1 };
/**
 * Evaluated in the studio, first to wait for the recording and again at the end, so that a run
 * whose recording stopped does not count.
 */
const isRecording = `sm.getResource('StreamingService').state.recordingStatus === 'recording'`;

const prepare = (videos: string) => `(async () => {
  const get = name => sm.getResource(name);
  get('VideoSettingsService').setSettings(${JSON.stringify(output)});
  get('SettingsService').setSettingsPatch({ Output: { FilePath: ${JSON.stringify(videos)} } });
  await get('EditorCommandsService').actions.return.executeCommand(
    'CreateNewItemCommand',
    get('ScenesService').views.activeSceneId,
    'Bar',
    'color_source',
    ${JSON.stringify({ color: 0xff0000ff, ...bar })},
    { initialTransform: { position: { x: ${left}, y: 0 } } },
  );
  get('StreamingService').actions.toggleRecording();
  addEventListener('mousemove', event => {
    globalThis.lastMove = performance.timeOrigin + event.timeStamp;
  }, true);
})()`;

/**
 * While a recording runs, the bar jumps with the pointer that holds it; each time the page's own clock
 * runs until the screen gets it.
 */
async function run() {
  const display = await startDisplay();
  const studio = new RunningStudio({ environment: display.environment });
  try {
    const preview = await Preview.find(studio);
    await studio.evaluate('main', prepare(studio.folder));
    await waitFor('the recording', () => studio.evaluate('main', isRecording));
    // The bar spans 300 to 500, so x = 400 lies inside it; the drag must not begin before it is on
    // screen.
    await preview.shows(left + 100, 200, [255, 0, 0]);
    const timeChange = await watchRedEdge(preview);

    const { mouse } = preview.page;
    const grip = preview.toPage(left + bar.width / 2, 400);
    await mouse.move(grip.x, grip.y);
    await mouse.down();
    const times: number[] = [];
    for (let jump = 0; jump < jumps; jump++) {
      // The random part spans about one frame at 60 a second, which spreads the jumps over all
      // phases of a frame.
      await sleep(100 + Math.random() * 17);
      // The grip is at x = 400, so the first jump has to go right, to 1400; odd jumps return to
      // 400. Each one thus moves the edge.
      const target = preview.toPage((jump % 2 ? left : right) + bar.width / 2, 400);
      const shown = await timeChange(() => mouse.move(target.x, target.y));
      // Every mouse move overwrites lastMove, so it is read before the next jump.
      times.push(shown - (await studio.evaluate<number>('main', 'lastMove')));
    }
    await mouse.up();
    if (!(await studio.evaluate('main', isRecording))) throw new Error('The recording has ended');
    // The notes take the fastest from the front and the slowest from the back.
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

export default { name: 'drag', goal: 33, unit: 'ms', run };
