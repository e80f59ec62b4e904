import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { grabKeyboard, sendInput } from 'test/helpers/keyboard';
import { type Color, Preview } from 'test/helpers/preview';
import { isRunning, RunningStudio, waitFor } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;
let preview: Preview;

async function start(folder?: string) {
  // A limit on the size of files plays the full disk. Unlike that, it comes with a deadly signal.
  const NODE_OPTIONS = "--import=data:text/javascript,process.on('SIGXFSZ',()=>{})";
  studio = new RunningStudio({ folder, environment: { ...display.environment, NODE_OPTIONS } });
  preview = await Preview.find(studio);
}

beforeAll(async () => {
  display = await startDisplay();
  await start();
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
});

const red: Color = [255, 0, 0];
const green: Color = [0, 255, 0];

const evaluate = <T>(body: string) =>
  studio.evaluate<T>(
    'main',
    `(async () => {
      const get = name => sm.getResource(name + 'Service');
      const [scenes, collections] = [get('Scenes'), get('SceneCollections')];
      ${body}
    })()`,
  );

const readBoxes = () =>
  evaluate<string[]>(`return get('MessageBoxes').state.boxes.map(box => box.message)`);

async function killAndStartAgain() {
  const { processes } = studio;
  for (const { pid } of processes) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch {
      // It has followed the one before.
    }
  }
  await waitFor('the end', () => !processes.some(isRunning));
  await start(studio.folder);
}

test('after a switch and a kill the picture is the same, and the keys work from inside a game', async () => {
  await evaluate(`
    const add = (scene, color) => scenes.createAndAddSource(scene.id, 'Color', 'color_source', { color });
    const { sourceId } = scenes.views.getSceneItem(add(scenes.views.activeScene, 0xff0000ff));
    const second = scenes.createScene('Second');
    add(second, 0xff00ff00);
    const bindings = key => [{ key, modifiers: { alt: false, ctrl: false, shift: false, meta: false } }];
    const microphone = get('Sources').views.getSourceByChannel(3);
    get('Hotkeys').setHotkeys([
      { actionName: 'SWITCH_TO_SCENE', sceneId: second.id, bindings: bindings('F2') },
      { actionName: 'PUSH_TO_TALK', sourceId: microphone.sourceId, bindings: bindings('KeyV') },
    ]);
    get('Sources').setMuted(microphone.sourceId, true);
    const filters = get('SourceFilters');
    filters.addPresetFilter(sourceId, filters.views.presetFilterOptions.find(({ value }) => value.includes('sepia')).value);
  `);
  const tinted = await waitFor('the preset', async () => {
    const color = await preview.colorAt(900, 500);
    return color[0] > 50 && color[1] > 30 && color[0] > color[2] && color;
  });
  expect(tinted).not.toEqual(red);
  await evaluate(`
    const { id } = collections.activeCollection;
    await collections.actions.return.create({ name: 'Other' });
    await collections.actions.return.load(id);
  `);
  await killAndStartAgain();
  await preview.shows(900, 500, tinted);
  expect(await evaluate('return collections.collections.map(({ name }) => name)')).toEqual([
    'Other',
    'Scenes',
  ]);

  const isMuted = () => evaluate(`return get('Sources').views.getSourceByChannel(3).muted`);
  const game = await grabKeyboard(display);
  await sendInput(display, 'key F2');
  await preview.shows(900, 500, green);
  await sendInput(display, 'keydown shift keydown v');
  await expect.poll(isMuted, { timeout: 10_000 }).toBe(false);
  await sendInput(display, 'keyup shift keyup v');
  await expect.poll(isMuted, { timeout: 10_000 }).toBe(true);
  expect(game.pressed).toEqual(expect.arrayContaining(['F2', 'KeyV']));
  game.release();
});

test('a disk that takes no more is told once, and the file stays whole', async () => {
  const file = join(
    studio.userData,
    'SceneCollections',
    `${await evaluate('return collections.activeCollection.id')}.json`,
  );
  const before = readFileSync(file, 'utf8');
  const worker = studio.processes.find(({ command }) => command.includes('worker/main.js'))!;
  const limitFiles = (size: string) =>
    execFileSync('prlimit', [`--pid=${worker.pid}`, `--fsize=${size}:`]);
  limitFiles('2000');
  await evaluate(`
    scenes.createScene('One too many');
    await collections.actions.return.save();
    await collections.actions.return.save();
  `);
  expect(await readBoxes()).toEqual([expect.stringContaining('could not be saved')]);
  expect(readFileSync(file, 'utf8')).toBe(before);
  limitFiles('unlimited');
  await evaluate('await collections.actions.return.save()');
  expect(readFileSync(file, 'utf8')).toContain('One too many');
});

test('a kill in the midst of saves, copies and switches loses nothing that was done', async () => {
  for (let round = 0; round < (Number(process.env.ROUNDS) || 2); round++) {
    // Each step gives the scene a higher number, and notes it once the step has ended.
    await evaluate(`
      globalThis.done = { steps: 0, numbers: {} };
      const work = async () => {
        for (const step of ['save', 'duplicate', 'save', 'create', 'save']) {
          const { id } = collections.activeCollection;
          const number = Date.now();
          scenes.views.activeScene.setName(String(number));
          const made = await collections.actions.return[step](...(step === 'duplicate' ? ['It'] : []));
          done.numbers[id] = number;
          if (made) done.numbers[made.id ?? made] ??= 0;
          done.steps++;
        }
        void work();
      };
      void work();
    `);
    const steps = 3 + Math.floor(Math.random() * 5);
    const numbers = await waitFor('some steps', () =>
      evaluate<Record<string, number> | false>(`return done.steps >= ${steps} && done.numbers`),
    );
    await killAndStartAgain();

    const found = await evaluate<{ id: string; scenes: { name: string }[] }[]>(
      'return collections.actions.return.fetchSceneCollectionsSchema()',
    );
    for (const [id, number] of Object.entries(numbers)) {
      const saved = found
        .find(collection => collection.id === id)
        ?.scenes.map(({ name }) => Number(name) || 0);
      expect(Math.max(...(saved ?? [])), id).toBeGreaterThanOrEqual(number);
    }
    expect(found.filter(({ scenes }) => scenes.length === 0)).toEqual([]);
    expect(await readBoxes()).toEqual([]);
    expect(readdirSync(join(studio.userData, 'SceneCollections')).join()).not.toContain('damaged');
  }
});
