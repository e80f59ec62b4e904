/*
 * Puts one studio through what can cost a user their scenes or a recording: kills, a disk that
 * takes no more, and hotkeys pressed while another program holds the keyboard. The tests share the
 * studio, preview, display, sound server and folder held in the variables below, and they run in
 * order. The recording test needs the scenes, hotkeys and filter that the first test sets up and
 * carries over a kill. Killing replaces the studio and the preview, so helpers read these
 * variables at each call and keep no copy.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { readColors, readSound } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { grabKeyboard, sendInput } from 'test/helpers/keyboard';
import { type Color, Preview } from 'test/helpers/preview';
import { SoundServer, toneLevel } from 'test/helpers/sound-server';
import { isRunning, RunningStudio, waitFor } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

const files = makeFolder();
const camera = join(files, 'camera.y4m');

let display: PrivateDisplay;
let sound: SoundServer;
let studio: RunningStudio;
let preview: Preview;

/**
 * Given the folder of an earlier studio, the new one goes on with its data. Both studio and
 * preview are replaced, as the old preview belongs to a window that is gone.
 */
async function start(folder?: string) {
  // A limit on the size of files plays the full disk. Unlike that, it comes with a deadly signal.
  const NODE_OPTIONS = "--import=data:text/javascript,process.on('SIGXFSZ',()=>{})";
  const devices = {
    ...display.environment,
    ...sound.environment,
    TARVO_ENGINE_TEST_CAMERA: camera,
  };
  studio = new RunningStudio({ folder, environment: { ...devices, NODE_OPTIONS } });
  preview = await Preview.find(studio);
}

beforeAll(async () => {
  [display, sound] = await Promise.all([startDisplay(), SoundServer.start()]);
  // The file is there and empty before the studio starts, so a size above zero later proves that
  // the virtual camera has written to it.
  writeFileSync(camera, '');
  await start();
});
afterAll(async () => {
  // The studio goes first, since it still uses the display and the sound server while it closes.
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), sound.stop()]);
});

const red: Color = [255, 0, 0];
const green: Color = [0, 255, 0];
const blue: Color = [0, 0, 255];

/** In Hz. */
const tones = { microphone: 500, clip: 1500, desktop: 3000 };
const patiently = { timeout: 20_000 };

/**
 * The body becomes the inside of an async function: it may await, it finds get, scenes and
 * collections in scope, and it gives a value back only through return.
 */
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
  const processes = studio.signalAll('SIGKILL');
  // Two studios must not work on the same folder, so the new one starts once every signalled
  // process has ended.
  await waitFor('the end', () => !processes.some(isRunning));
  await start(studio.folder);
}

test('after a switch and a kill the picture is the same', async () => {
  const clip = join(files, 'clip.wav');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `sine=${tones.clip}:d=10`, clip]);
  // Colors are written as alpha, blue, green, red: 0xff0000ff is red, 0xff00ff00 green and
  // 0xffff0000 blue. Two keys do double duty. F9 starts and stops both the recording and the
  // virtual camera, and V opens the microphone while it shows the hidden blue source, which lets
  // the recording test compare sound with picture.
  await evaluate(`
    const add = (scene, color) => scenes.createAndAddSource(scene.id, 'Color', 'color_source', { color });
    const { sourceId } = scenes.views.getSceneItem(add(scenes.views.activeScene, 0xff0000ff));
    const second = scenes.createScene('Second');
    add(second, 0xff00ff00);
    const talkLight = add(second, 0xffff0000);
    second.getItem(talkLight).setVisibility(false);
    const clip = scenes.createAndAddSource(second.id, 'Clip', 'ffmpeg_source', { local_file: '${clip}', looping: true });
    get('Audio').setSettings(second.getItem(clip).sourceId, { monitoringType: 1 });
    const bindings = key => [{ key, modifiers: { alt: false, ctrl: false, shift: false, meta: false } }];
    const microphone = get('Sources').views.getSourceByChannel(3);
    get('Hotkeys').setHotkeys([
      { actionName: 'SWITCH_TO_SCENE', sceneId: second.id, bindings: bindings('F2') },
      { actionName: 'PUSH_TO_TALK', sourceId: microphone.sourceId, bindings: bindings('KeyV') },
      { actionName: 'PUSH_TO_SOURCE_SHOW', sceneItemId: talkLight, bindings: bindings('KeyV') },
      ...['START_RECORDING', 'STOP_RECORDING', 'VIRTUAL_CAMERA_ON', 'VIRTUAL_CAMERA_OFF'].map(name => ({
        actionName: 'TOGGLE_' + name,
        bindings: bindings('F9'),
      })),
    ]);
    get('Sources').setMuted(microphone.sourceId, true);
    const filters = get('SourceFilters');
    filters.addPresetFilter(sourceId, filters.views.presetFilterOptions.find(({ value }) => value.includes('sepia')).value);
  `);
  // Plain red, 255, 0, 0, fails on the green channel, so the wait ends once the sepia filter has
  // worked on the picture. The color itself is returned, to be compared after the kill.
  const tinted = await waitFor('the preset', async () => {
    const color = await preview.colorAt(900, 500);
    return color[0] > 50 && color[1] > 30 && color[0] > color[2] && color;
  });
  expect(tinted).not.toEqual(red);
  // The id is kept before create, because load needs it to come back from Other. No save is asked
  // for between this switch and the kill.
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
});

/**
 * Each channel may be off by up to 19, which leaves room for video compression: 12, 240, 8 still
 * counts as green, with differences of 12, 15 and 8.
 */
const isNear = (seen: number[], color: Color) =>
  color.every((value, channel) => Math.abs(value - seen[channel]) < 20);

/** What a film shows, one after the other. */
function nameColors(colors: number[][], known: Record<string, Color>) {
  const names = colors.map(seen => Object.keys(known).find(name => isNear(seen, known[name])));
  // Colors without a name, such as blends during a transition, are dropped, and repeats shrink to
  // one. The comparison is with the raw neighbor, so green, unknown, green gives green twice.
  return names.filter((name, at) => name && name !== names[at - 1]);
}

const recordingIs = (status: string) =>
  expect
    .poll(() => evaluate(`return get('Streaming').state.recordingStatus`), patiently)
    .toBe(status);

test('the same keys record, switch and talk while a game has the keyboard', async () => {
  await evaluate(`
    get('VideoSettings').setSettings({ outputWidth: 320, outputHeight: 180 });
    get('Settings').setSettingsPatch({
      Output: { FilePath: '${files}', RecFormat: 'mp4' },
      Advanced: { MonitoringDeviceName: 'headphones' },
    });
  `);
  sound.playTone('room', tones.microphone);
  sound.playTone('speakers', tones.desktop);
  const headphones = sound.listen('headphones');
  // Time is counted in samples that arrived, 48,000 to the second, and not by the clock. With
  // 10,000 samples at the call, the wait ends beyond 106,000, so a slow machine still gets two
  // seconds of sound.
  const goesOnForTwoSeconds = () => {
    const end = headphones.samples().length + 2 * 48_000;
    return waitFor('the sound to go on', () => headphones.samples().length > end);
  };
  // This is the sepia tint left by the first test, not red, so it has to be measured before the
  // film can be named by it.
  const first = await preview.colorAt(900, 500);

  const game = await grabKeyboard(display);
  await sendInput(display, 'key F9');
  await recordingIs('recording');
  await waitFor('the camera', () => statSync(camera).size > 0);
  await goesOnForTwoSeconds();
  await sendInput(display, 'key F2');
  await preview.shows(900, 500, green);
  await expect.poll(() => headphones.level(tones.clip), patiently).toBeGreaterThan(0.05);
  await goesOnForTwoSeconds();
  // V is bound without shift but pressed with shift held, as happens in a game. Shift is also
  // released first, and letting go of V must still end the talking.
  for (const [keys, color] of [
    ['keydown shift keydown v', blue],
    ['keyup shift keyup v', green],
  ] as const) {
    await sendInput(display, keys);
    await preview.shows(900, 500, color);
    await goesOnForTwoSeconds();
  }
  await sendInput(display, 'key F9');
  await recordingIs('offline');
  await headphones.stop();
  // A Set keeps the order of first appearance, so the second F9 and repeated presses fall away.
  // The game must have received the keys as well as the studio.
  expect([...new Set(game.pressed)].filter(Boolean)).toEqual(['F9', 'F2', 'KeyV']);
  game.release();

  const recording = join(files, readdirSync(files).find(name => name.endsWith('.mp4'))!);
  const [colors, samples] = await Promise.all([readColors(recording), readSound(recording)]);
  for (const film of [colors, await readColors(camera)]) {
    expect(nameColors(film, { first, green, blue })).toEqual(['first', 'green', 'blue', 'green']);
  }
  // Cuts the sound into pieces of 4,800 samples, a tenth of a second each, to match the colors one
  // to one. Color 7 goes with samples 33,600 up to 38,400.
  const hear = (tone: number) =>
    colors.map(
      (_, tenth) => toneLevel(samples.subarray(tenth * 4800, (tenth + 1) * 4800), tone) > 0.02,
    );
  expect(hear(tones.desktop).filter(Boolean).length).toBeGreaterThan(colors.length / 2);
  // The clip was heard in the headphones during the recording, yet its monitoring type has to keep
  // it out of the film.
  expect(hear(tones.clip)).not.toContain(true);
  // The key shows the blue picture too. In tenths of a second.
  const [talking, keyDown] = [hear(tones.microphone), colors.map(seen => isNear(seen, blue))];
  // Sound and picture may start up to a second apart, as ten entries make one second.
  expect(Math.abs(talking.indexOf(true) - keyDown.indexOf(true))).toBeLessThan(10);
  expect(Math.abs(talking.lastIndexOf(true) - keyDown.lastIndexOf(true))).toBeLessThan(10);
  expect(studio.log).not.toContain('[error]');
});

async function findOpenFile() {
  const id = await evaluate('return collections.activeCollection.id');
  return join(studio.userData, 'SceneCollections', `${id}.json`);
}

function limitFiles(size: string) {
  const worker = studio.processes.find(({ command }) => command.includes('worker/main.js'))!;
  // The colon after the size sets the soft limit alone. The hard limit stays as it was, which lets
  // a later call raise the soft one again without special rights.
  execFileSync('prlimit', [`--pid=${worker.pid}`, `--fsize=${size}:`]);
}

test('a disk that takes no more is told once, and the file stays whole', async () => {
  const file = await findOpenFile();
  const before = readFileSync(file, 'utf8');
  limitFiles('2000');
  await evaluate(`
    scenes.createScene('One too many');
    await collections.actions.return.save();
    await collections.actions.return.save();
  `);
  // Two saves failed, but one message is expected.
  expect(await readBoxes()).toEqual([expect.stringContaining('could not be saved')]);
  expect(readFileSync(file, 'utf8')).toBe(before);
  limitFiles('unlimited');
  // The scene was kept in memory while the disk refused it, so a save after the limit is lifted
  // has to write it.
  await evaluate('await collections.actions.return.save()');
  expect(readFileSync(file, 'utf8')).toContain('One too many');
});

test('a kill in the midst of saves, copies and switches loses nothing that was done', async () => {
  // ROUNDS sets the number of rounds; when it is unset, zero or not a number, there are two.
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
    // Gives 3 to 7 steps. As a pass has five, the kill can also fall into the second pass.
    const steps = 3 + Math.floor(Math.random() * 5);
    // The work goes on between this reading and the kill, so the disk may hold higher numbers than
    // the ones noted here, but no lower ones.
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
      // A collection noted with 0 has no number to show but must exist: if it is missing, Math.max
      // of nothing is -Infinity, which fails even against 0.
      expect(Math.max(...(saved ?? [])), id).toBeGreaterThanOrEqual(number);
    }
    expect(found.filter(({ scenes }) => scenes.length === 0)).toEqual([]);
    expect(await readBoxes()).toEqual([]);
    expect(readdirSync(join(studio.userData, 'SceneCollections')).join()).not.toContain('damaged');
  }
});

test('who closes the studio on such a disk can make room first', async () => {
  const file = await findOpenFile();
  limitFiles('2000');
  await evaluate(`scenes.createScene('The last one')`);
  const page = await studio.page('main');
  // Playwright skips the page's beforeunload handlers unless told otherwise, and here closing has
  // to run them as it does for a user.
  await page.close({ runBeforeUnload: true });
  await page.getByText('your latest changes are lost').waitFor();
  limitFiles('unlimited');
  await page.getByRole('button', { name: 'Try again' }).click();
  expect(await studio.ended).toBe(0);
  expect(readFileSync(file, 'utf8')).toContain('The last one');
});
