/*
 * Measures how many processor cores the studio uses while it captures a still screen. One virtual
 * display is split into two monitors, and a window of one colour fills the right one. The load is
 * taken first with an empty scene, as a note for comparison, and then with the capture, which
 * gives the figure.
 */
import { execFileSync } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { startDisplay } from 'test/helpers/display';
import { ProgramWindow } from 'test/helpers/program-window';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { LoadMeter, sumLoads } from 'util/process-load';
import { sleep } from 'util/time';
import { isEditorUsable } from './studio/usable-editor';

const captureScreen = `(() => {
  const { activeSceneId } = sm.getResource('ScenesService').views;
  const settings = { capture_source_list: 'monitor:right:' };
  return sm.getResource('EditorCommandsService').actions.return
    .executeCommand('CreateNewItemCommand', activeSceneId, 'Screen', 'screen_capture', settings)
    .then(() => true);
})()`;

/** The whole studio, while it captures a second screen of 1080p on which nothing moves. */
async function run() {
  const display = await startDisplay('3520x1080');
  // Together the two monitors fill the display: 1600 + 1920 = 3520. The right one gets `none`
  // because the single output already belongs to the left.
  for (const monitor of [
    ['left', '1600/430x1080/290+0+0', 'screen'],
    ['right', '1920/510x1080/290+1600+0', 'none'],
  ]) {
    execFileSync('xrandr', ['--setmonitor', ...monitor], {
      env: { ...process.env, ...display.environment },
    });
  }
  const still = await ProgramWindow.open(display.name, { windowClass: 'Still', colour: 0x208040 });
  still.place({ x: 1600, y: 0, width: 1920, height: 1080 });
  const studio = new RunningStudio({
    environment: { ...display.environment, PULSE_SERVER: 'unix:/nonexistent' },
  });
  try {
    // A failed evaluation counts as not ready yet, so the wait goes on.
    await waitFor('the editor', () => studio.evaluate('main', isEditorUsable).catch(() => false));
    const meter = new LoadMeter();
    const coresOver = async (seconds: number) => {
      const pids = studio.processes.map(({ pid }) => pid);
      // This first reading starts the interval; the second one, after the sleep, gives the loads.
      meter.take(pids);
      await sleep(seconds * 1000);
      // Turns a percentage of the whole machine into cores: 5 percent of 16 processors is 0.8.
      return (sumLoads(meter.take(pids)) / 100) * availableParallelism();
    };
    await sleep(10_000);
    const empty = await coresOver(8);
    await studio.evaluate('main', captureScreen);
    await sleep(10_000);
    const figure = await coresOver(15);
    return { figure, notes: [`with an empty scene ${empty.toFixed(2)} cores`] };
  } finally {
    await studio.closeAndRemoveData();
    still.close();
    await display.stop();
  }
}

export default { name: 'still', goal: 0.2, unit: 'cores', run };
