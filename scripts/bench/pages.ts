/*
 * Loads several web pages into one scene, each flashing white with a beep in its own second, and
 * records them together. The recording is then inspected for the distance between each beep and
 * its flash. The distances are grouped by page, each group gives a median, and the one furthest
 * from zero is the figure.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'engine/process/outputs/signal.fixture';
import { context, input, program, scene } from 'engine/process/pictures/records.fixture';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';
import { median } from './studio/median';

/**
 * Also sets the period of the flashes, 3000 ms for 3 pages. At 2500 ms into a period, page 1 waits
 * 1500 ms and so flashes at 1000 ms of the next.
 */
const pageCount = 3;
const settleSeconds = 5;
const seconds = 60;

/** Turns from clear to white with a beep, each page in a second of its own. */
const page = (turn: number) => `<!doctype html><body><script>
  const context = new AudioContext();
  const [tone, volume] = [new OscillatorNode(context, { frequency: 1000 }), new GainNode(context, { gain: 0 })];
  tone.connect(volume).connect(context.destination);
  tone.start();
  const set = isOn => {
    document.body.style.background = isOn ? 'white' : '';
    volume.gain.value = isOn ? 0.5 : 0;
  };
  const period = ${pageCount * 1000};
  function plan() {
    const passed = (Date.now() + period - ${turn * 1000}) % period;
    setTimeout(() => {
      set(true);
      setTimeout(set, 100, false);
      setTimeout(plan, 500);
    }, period - passed);
  }
  plan();
</script>`;

/** How far the sound of pages of the web is from their pictures, in a recording of several. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'pages-'));
  const engine = new Engine();
  try {
    await engine.report('ready');
    const turns = Array.from({ length: pageCount }, (_, turn) => turn);
    const sources = turns.map(turn => {
      const url = `data:text/html,${encodeURIComponent(page(turn))}`;
      const state = input('browser_source', { url, width: 640, height: 360 });
      return { op: 'put-source', handle: turn + 1, state } as const;
    });
    // Scaled by 3, each 640x360 page covers the whole 1920x1080 canvas. They can lie on top of
    // each other because a page is clear except during its flash.
    const items = turns.map(turn => ({ source: turn + 1, scaleX: 3, scaleY: 3 }));
    engine.apply(
      context(1, 1920, 1080, 30),
      ...sources,
      { op: 'put-source', handle: 10, state: scene(items) },
      program(10),
    );
    await sleep(settleSeconds * 1000);
    const stop = await engine.record(folder, 6000);
    await sleep(seconds * 1000);
    const { soundOffsets } = await inspect(await stop());
    // One flash a second makes about 60, and up to 3 may be missing, such as those cut off at the
    // ends.
    if (soundOffsets.length < seconds - pageCount)
      throw new Error(`${soundOffsets.length} of ${seconds} flashes had a beep`);

    // The pages take turns, so beeps 0, 3, 6 and so on share a page. Which page that is depends on
    // when the recording began. A beep missing in the middle would shift the later ones into other
    // groups.
    const figures = turns.map(turn =>
      median(soundOffsets.filter((_, index) => index % pageCount === turn)),
    );
    // Compares sizes without the sign: of 12, -30 and 5 it takes -30, and the figure becomes 30.
    const furthest = figures.toSorted((a, b) => Math.abs(b) - Math.abs(a))[0];
    const [least, most] = [Math.min(...soundOffsets), Math.max(...soundOffsets)];
    return {
      figure: Math.abs(furthest),
      notes: [
        `the pages' sound usually comes ${figures.map(figure => figure.toFixed(0)).join(', ')} ms after their pictures`,
        `${soundOffsets.length} beeps: ${least.toFixed(0)} to ${most.toFixed(0)} ms (limit 70)`,
      ],
    };
  } finally {
    await engine.close();
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'pages', goal: 40, unit: 'ms', run };
