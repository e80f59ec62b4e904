/*
 * Moves a coloured bar across the canvas and times how long each move takes to reach a page
 * connected to the preview. The watcher finds the bar's left edge in each picture and calls
 * `onShown`, which the loop replaces for every change, so one picture after another is checked
 * until the edge is where it should be.
 */
import { context, display, input, program, scene } from 'engine/process/pictures/records.fixture';
import { connectPage, watchDisplay } from 'engine/process/previews/page.fixture';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';

const changes = 100;

/** From a change in the model to a page that holds the picture which shows it. */
async function run() {
  const engine = new Engine();
  try {
    const { previewPort } = await engine.report('ready');
    const place = (x: number) =>
      ({ op: 'put-source', handle: 2, state: scene([{ source: 1, x }]) }) as const;
    engine.apply(
      context(1, 1920, 1080, 30),
      {
        op: 'put-source',
        handle: 1,
        state: input('color_source', { color: 0xff0000ff, width: 100, height: 1080 }),
      },
      place(0),
      program(2),
      display({ name: 'preview', width: 1280, height: 720 }),
    );
    const socket = connectPage(previewPort, engine.secret);
    let shown = -1;
    let onShown = () => {};
    await watchDisplay(socket, 'preview', ({ width, pixels }, acknowledge) => {
      acknowledge();
      // Scans the top row for the first pixel whose first byte is at least 128; without one,
      // `shown` ends as `width`.
      for (shown = 0; shown < width && pixels[shown * 4] < 128; ) shown++;
      onShown();
    });
    await sleep(500);

    const times: number[] = [];
    for (let index = 1; index <= changes; index++) {
      // At any moment between two frames.
      await sleep(50 + Math.random() * 34);
      // Runs from 150 to 1500 in steps of 150, so neighbouring changes differ and an old picture
      // can't pass for the new one.
      const x = 150 + (index % 10) * 150;
      const start = performance.now();
      const seen = new Promise<void>(resolve => {
        onShown = () => {
          // The preview is 1280 wide for a canvas of 1920, so x = 300 must appear at 200.
          if (shown === (x * 2) / 3) resolve();
        };
      });
      engine.apply(place(x));
      await seen;
      times.push(performance.now() - start);
    }
    socket.terminate();
    times.sort((a, b) => a - b);
    return {
      figure: times[changes / 2],
      notes: [
        `at 30 frames a second, 1280x720; the slowest of ${changes}: ${times.at(-1)!.toFixed(0)} ms`,
      ],
    };
  } finally {
    await engine.close();
  }
}

export default { name: 'preview', goal: 33, unit: 'ms', run };
