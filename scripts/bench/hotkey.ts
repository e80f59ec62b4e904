/*
 * Times the switch between two scenes by hotkey, from the key press to the change on the screen.
 * The helper supplies a running studio with a large collection; the script binds one key to each
 * of its first two scenes, and a watcher on the preview reports when the red edge changes.
 */
import { connectKeyboard } from 'test/helpers/keyboard';
import { sleep } from 'util/time';
import { withLargeCollection } from './studio/large-collection';
import { median } from './studio/median';
import { watchRedEdge } from './studio/red-edge';

const presses = 100;

/** For the first two scenes: a red and a blue one. */
const keys = ['F9', 'F8'];

const prepare = `(() => {
  sm.getResource('VideoSettingsService').setSettings({ fpsNum: 60, fpsDen: 1 });
  const { displayOrder } = sm.getResource('ScenesService').state;
  const hotkeys = sm.getResource('HotkeysService');
  const modifiers = { alt: false, ctrl: false, shift: false, meta: false };
  hotkeys.setHotkeys(${JSON.stringify(keys)}.map((key, index) => (
    { actionName: 'SWITCH_TO_SCENE', sceneId: displayOrder[index], bindings: [{ key, modifiers }] }
  )));
  hotkeys.bindHotkeys();
})()`;

/** From a key on the X server until the screen gets the first picture of the other scene. */
const run = () =>
  withLargeCollection(async ({ studio, preview, display }) => {
    // The keys have to be bound before the first press.
    await studio.evaluate('main', prepare);
    const timeChange = await watchRedEdge(preview);
    const keyboard = await connectKeyboard(display);
    await sleep(1000);
    const times: number[] = [];
    // Starts at 1, so F8 for the second scene comes first; the keys then alternate and never ask
    // for the same scene twice running.
    for (let count = 1; count <= presses; count++) {
      await sleep(100 + Math.random() * 17);
      let pressed = 0;
      const shown = await timeChange(() => {
        // Taken inside the callback, right before the press, so that preparations of the watcher
        // do not count.
        pressed = performance.timeOrigin + performance.now();
        keyboard.press(keys[count % 2]);
      });
      times.push(shown - pressed);
    }
    keyboard.release();
    const [fastest, slowest] = [Math.min(...times), Math.max(...times)].map(Math.round);
    return {
      figure: median(times),
      notes: [`the fastest of ${presses}: ${fastest} ms, the slowest: ${slowest} ms`],
    };
  });

export default { name: 'hotkey', goal: 50, unit: 'ms', run };
