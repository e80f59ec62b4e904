import { availableParallelism } from 'node:os';
import { startDisplay } from 'test/helpers/display';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { LoadMeter, sumLoads } from 'util/process-load';
import { sleep } from 'util/time';
import { isEditorUsable } from './studio/usable-editor';

const captureScreen = `(() => {
  const { activeSceneId } = sm.getResource('ScenesService').views;
  const settings = { capture_source_list: 'monitor:0' };
  return sm.getResource('EditorCommandsService').actions.return
    .executeCommand('CreateNewItemCommand', activeSceneId, 'Screen', 'screen_capture', settings)
    .then(() => true);
})()`;

/** The whole studio, while it captures a screen on which nothing moves: its own, with the preview. */
async function run() {
  const display = await startDisplay();
  const studio = new RunningStudio({
    environment: { ...display.environment, PULSE_SERVER: 'unix:/nonexistent' },
  });
  try {
    await waitFor('the editor', () => studio.evaluate('main', isEditorUsable).catch(() => false));
    const meter = new LoadMeter();
    const coresOver = async (seconds: number) => {
      const pids = studio.processes.map(({ pid }) => pid);
      meter.take(pids);
      await sleep(seconds * 1000);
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
    await display.stop();
  }
}

export default { name: 'still', goal: 0.2, unit: 'cores', run };
