import { copyFileSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { pathWithoutIdling } from 'services/highlighter/clips.fixture';
import type { HighlighterClip } from 'services/highlighter/models';
import { ClipsPage, installFileDialog } from 'test/helpers/clips-page';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox, dropFiles } from 'test/helpers/editor';
import { inspectFilm } from 'test/helpers/film';
import { makeFlashFilm } from 'test/helpers/flash-film';
import { makeFolder } from 'test/helpers/folder';
import { logInWithTwitch } from 'test/helpers/login';
import { makeMedia, readMarks } from 'test/helpers/marked-film';
import { Preview } from 'test/helpers/preview';
import { screenOf } from 'test/helpers/screen';
import { openSettings } from 'test/helpers/settings';
import { toneLevel } from 'test/helpers/sound-server';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

const [folder, videos, commands] = [makeFolder(), makeFolder(), makeFolder()];
const willChoose = installFileDialog(commands);
const added = join(folder, `Ночь #1 100% 'won?'.mkv`);
const music = join(folder, 'music.wav');
const wide = join(videos, 'Wide reel.mp4');
const [red, green, blue] = [
  [200, 40, 40],
  [40, 160, 60],
  [40, 60, 200],
];
/** Of a transition of half a second. */
const overlap = 15;
/** On a busy machine without a graphics card. */
const exportLimit = { timeout: 240_000 };

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;
let main: Page;
let clips: ClipsPage;
let replays: string[];
let sourceMarks: Promise<Awaited<ReturnType<typeof readMarks>>[]> | undefined;

const inPage = <T>(code: string) => studio.evaluate<T>('main', code);
const read = <T>(service: string, member: string) =>
  inPage<T>(`sm.getResource('${service}').${member}`);
const call = (service: string, method: string, ...args: unknown[]) =>
  read(service, `actions.return.${method}(...${JSON.stringify(args)})`);
const reaches = (statuses: Record<string, string>) =>
  expect.poll(() => read('StreamingService', 'state')).toMatchObject(statuses);
const pressInFooter = (name: string) => clips.button(name, main.getByRole('contentinfo')).click();
const press = (name: string) => clips.button(name, clips.dialog).click();

const readClips = async () => {
  const all = await read<HighlighterClip[]>('HighlighterService', 'views.clips');
  return all.sort((a, b) => a.globalOrderPosition - b.globalOrderPosition);
};

function addItem(type: string, settings: object, initialTransform = {}) {
  const args = JSON.stringify([`${type} ${Date.now()}`, type, settings, { initialTransform }]);
  const scene = `sm.getResource('ScenesService').views.activeSceneId`;
  return read(
    'EditorCommandsService',
    `actions.return.executeCommand('CreateNewItemCommand', ${scene}, ...${args}).then(() => {})`,
  );
}

/** With that colour above the flashes. */
async function saveReplay([r, g, b]: number[]) {
  const color = 0xff000000 + (b << 16) + (g << 8) + r;
  await addItem('color_source', { color, width: 640, height: 180 });
  await pressInFooter('Start Replay Buffer');
  await reaches({ replayBufferStatus: 'running' });
  const since = Date.now();
  await waitFor('the buffer to fill', () => Date.now() - since > 3000);
  const count = (await readClips()).length;
  await pressInFooter('Save Replay');
  await expect.poll(readClips).toHaveLength(count + 1);
  await reaches({ replayBufferStatus: 'running' });
  await call('StreamingService', 'stopReplayBuffer');
  await reaches({ replayBufferStatus: 'offline' });
  return (await readClips()).at(-1)!.path;
}

const waitForExport = () =>
  clips.dialog.getByRole('heading', { name: 'Publish to' }).waitFor(exportLimit);

/** With the chosen size and rate, but without the encoder's search for a small file. */
async function exportQuickly(button: string) {
  await call('HighlighterService', 'setPreset', 'ultrafast');
  await press(button);
}

/** Size and rate; and each clip's frames, colour, flashes and beeps at their place, under the music. */
async function expectReel(path: string, size: number[]) {
  const parts = await readClips();
  sourceMarks ??= Promise.all(parts.map(clip => readMarks(clip.path)));
  const [film, reel, sources] = await Promise.all([
    inspectFilm(path),
    readMarks(path),
    sourceMarks,
  ]);
  const colors = new Map([
    [replays[0], red],
    [replays[1], blue],
    [added, green],
  ]);
  let start = 0;
  for (const clip of parts) {
    const frames = Math.round((clip.duration! - clip.startTrim - clip.endTrim) * 30);
    // Between the transitions, and before the reel fades out.
    const [first, last] = [
      start + overlap + 4,
      start + frames - (clip === parts.at(-1) ? 38 : overlap + 2),
    ];
    reel.colorAt(first).forEach((value, channel) => {
      expect(Math.abs(value - colors.get(clip.path)![channel])).toBeLessThan(8);
    });
    const source = sources[parts.indexOf(clip)];
    for (const kind of ['flashes', 'beeps'] as const) {
      const expected = source[kind]
        .map(frame => frame - clip.startTrim * 30 + start)
        .filter(frame => frame > first && frame < last);
      // What a replay caught depends on the machine.
      if (clip.path === added) expect(expected.length).toBeGreaterThan(0);
      const missing = expected.filter(frame => !reel[kind].some(at => Math.abs(at - frame) < 1.5));
      expect(missing, `${kind} of ${clip.path}, found at ${reel[kind]}`).toEqual([]);
    }
    expect(toneLevel(reel.soundOf(first, 3), 300)).toBeGreaterThan(0.01);
    start += frames - overlap;
  }
  expect(film).toMatchObject({ size, rate: 30, frames: start + overlap });
}

beforeAll(async () => {
  const flashes = makeFlashFilm(folder);
  [display, online] = await Promise.all([
    startDisplay(),
    startOnlineServices({ withIngests: true }),
  ]);
  const PATH = `${online.environment.PATH.split(':')[0]}:${pathWithoutIdling(commands)}`;
  const environment = { ...display.environment, ...online.environment, PATH };
  studio = new RunningStudio({ environment });
  await makeMedia('sine=300:d=2', music);
  await makeMedia(
    'color=0x28a03c:s=1280x360:r=30:d=4',
    ...['-i', await flashes, '-t', '4', '-preset', 'ultrafast', '-c:a', 'flac'],
    ...[
      '-filter_complex',
      '[1]scale=1280:360,setsar=1[low];[0][low]vstack,scale=out_color_matrix=bt709:in_color_matrix=bt601',
    ],
    ...['-colorspace', 'bt709', `file:${added}`],
  );
  await Preview.find(studio);
  main = await studio.page('main');
  main.setDefaultTimeout(90_000);
  clips = new ClipsPage(studio, main);
  await call('VideoSettingsService', 'setSettings', {
    baseWidth: 640,
    baseHeight: 360,
    outputWidth: 640,
    outputHeight: 360,
  });
  await addItem(
    'ffmpeg_source',
    { local_file: await flashes, looping: true },
    { scale: { x: 4, y: 4 } },
  );
  await call('SettingsService', 'setSettingsPatch', {
    Output: { FilePath: videos, RecFormat: 'mp4', RecRB: true, RecRBTime: 4 },
    General: { ReplayBufferWhileStreaming: false },
  });
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), online.stop()]);
});

test('the replays of a stream and an added file become tiles', async () => {
  const target = online.ingests.handOut('custom');
  await call('StreamSettingsService', 'setSettings', { streamType: 'rtmp_custom', ...target });
  await pressInFooter('Go Live');
  await reaches({ streamingStatus: 'live' });
  replays = [await saveReplay(red), await saveReplay(blue)];
  await pressInFooter('End Stream');
  await reaches({ streamingStatus: 'offline' });

  online.account.link('youtube');
  await logInWithTwitch(studio);
  await call('NavigationService', 'navigate', 'Highlighter');
  await main.getByRole('heading', { name: 'All highlight clips' }).waitFor();
  await clips.tiles.nth(1).waitFor();
  willChoose(added);
  await clips.button('Add Clip').click();
  await clips.tiles.nth(2).getByText(/^\ds$/).waitFor();
  await expect.poll(() => clips.readOrder()).toEqual([added, ...replays]);
});

test('a tile scrubs under the pointer, is trimmed, and is dragged to another place', async () => {
  const tile = clips.tiles.first();
  await tile.getByText('4s').waitFor();
  await tile.hover({ position: { x: 170, y: 60 } });
  const picture = clips.button('Trim Clip', tile).locator('span');
  await expect
    .poll(() => picture.getAttribute('style'))
    .toContain('background-position-x: -3200px');
  const [, address] = /url\("(.+)"\)/.exec((await picture.getAttribute('style'))!)!;
  const loadWidth = `const image = new Image(); image.src = "${address}"; image.decode().then(() => image.width)`;
  expect(await inPage(`{ ${loadWidth} }`)).toBe(6400);

  await clips.useTile(0, 'Trim');
  const [start, end] = [0, 1].map(place => clips.dialog.getByRole('slider').nth(place));
  await end.hover();
  const width = (await end.boundingBox())!.x - (await start.boundingBox())!.x - 20;
  await clips.drag(start, { x: width / 8, y: 0 });
  await end.press('ArrowLeft');
  const trims = { startTrim: expect.closeTo(0.5, 1), endTrim: expect.closeTo(0.1) };
  await expect.poll(async () => (await readClips())[0]).toMatchObject(trims);
  await clips.closeDialog();
  await tile.getByText('3s').waitFor();

  const [from, to] = await Promise.all([0, 1].map(place => clips.tiles.nth(place).boundingBox()));
  await clips.drag(tile, { x: to!.x - from!.x, y: to!.y - from!.y }, () =>
    expect.poll(() => clips.tiles.nth(1).boundingBox()).toEqual(from),
  );
  const order = [replays[0], added, replays[1]];
  await expect.poll(async () => (await readClips()).map(clip => clip.path)).toEqual(order);
  expect(await clips.readOrder()).toEqual(order);
});

test('the preview plays the clips in their order, each from its trim, under the music; an open dialog steps aside', async () => {
  await clips.button('Cube').click();
  await main.getByRole('slider', { name: 'Transition Duration' }).press('Home');
  await main.getByRole('switch', { name: 'Background Music' }).click();
  willChoose(music);
  await main.getByRole('textbox', { name: 'Music File' }).locator('+ button').click();
  await expect
    .poll(() => read('HighlighterService', 'state'))
    .toMatchObject({ transition: { type: 'cube', duration: 0.5 }, audio: { musicPath: music } });

  await inPage(`
    window.played = [];
    addEventListener('loadeddata', ({ target }) => {
      const path = decodeURIComponent(new URL(target.src).pathname).slice('/local/'.length);
      if (target.videoWidth && played.push(path) < 3) target.playbackRate = 4;
    }, true)`);
  await openSettings(studio, 'General');
  await call('WindowsService', 'focusWindow', 'main');
  await expect.poll(() => call('WindowsService', 'isFocused', 'main')).toBe(true);
  await clips.button('Preview').click();
  const { xdotool } = screenOf(display);
  const listWindows = () => xdotool('search', '--onlyvisible', '--class', 'tarvo');
  await expect.poll(listWindows).toMatch(/^\d+$/);
  await call('WindowsService', 'closeChildWindow');
  await waitFor('the last clip', () => inPage('played.length > 2'));
  expect(await inPage('played.slice(0, 3)')).toEqual([replays[0], added, replays[1]]);
  await clips.dialog.getByRole('button', { name: /^Play Ночь/ }).click();
  const readStart = `{ const { src, played } = document.querySelector('video'); src.includes('.mkv') && played.length && played.start(0) }`;
  expect(await waitFor('the trimmed clip', () => inPage(readStart))).toBeCloseTo(0.5, 1);
  expect(await inPage(`document.querySelector('audio').played.length`)).toBeGreaterThan(0);
});

test('the reel is exported with "Cube" and music', exportLimit, async () => {
  await press('Export');
  await clips.dialog.getByRole('combobox', { name: 'Quality' }).click();
  await main.getByRole('option', { name: 'Fast' }).click();
  willChoose(wide);
  await press('Export Location');
  await clips.dialog.getByText(wide).waitFor();
  writeFileSync(wide, 'An older reel');
  expect(await read('HighlighterService', 'views.exportInfo.preset')).toBe('fast');
  await exportQuickly('Export Horizontal');
  await answerBox(main, 'Wide reel.mp4 already exists', 'Overwrite');
  await waitForExport();
  await expectReel(wide, [1280, 720]);
});

/** The dialog goes with the page, and the next one finds the reel again. */
async function leaveForAnotherPage() {
  await call('NavigationService', 'navigate', 'RecordingHistory');
  await clips.dialog.waitFor({ state: 'hidden' });
  await call('NavigationService', 'navigate', 'Highlighter');
  await clips.button('Export').click();
}

test('YouTube and the storage get the bytes of the file; a failure is told, and a share is used again', async () => {
  const bytes = readFileSync(wide);
  await leaveForAnotherPage();
  const answer = online.hold('PUT /upload/youtube/v3/videos');
  await press('Publish');
  await answer.arrived;
  await clips.dialog.getByRole('heading', { name: 'Upload Progress' }).waitFor();
  // Neither a click beside it nor a change of the library takes it away.
  await clips.clickBackdrop();
  await call('HighlighterService', 'enableClip', added, true);
  // The studio's end would, and asks first.
  await main.locator('[data-name=title-bar]').getByTitle('Close').click();
  await answerBox(main, 'still being exported or uploaded', 'Cancel');
  // Nor does another page.
  await leaveForAnotherPage();
  await clips.dialog.getByRole('heading', { name: 'Upload Progress' }).waitFor();
  await clips.dialog.getByText('Wide reel').waitFor();
  answer.release();
  await clips.dialog.getByRole('link', { name: /watch\?v=upload-1$/ }).waitFor();
  const [upload] = online.youtube.uploads;
  expect(upload.bytes.equals(bytes)).toBe(true);
  expect(upload.video).toMatchObject({
    snippet: { title: 'Wide reel' },
    status: { privacyStatus: 'private' },
  });

  const [vandle, carvel] = ['Vandle', 'Carvel'].map(name => main.getByRole('region', { name }));
  online.fail(/^PUT \/object-store/, 403, 1);
  await clips.button('Upload', vandle).click();
  await clips.button('Sign up for Quillmarch ID').click();
  await vandle.getByText('The upload failed').waitFor();
  for (const product of [vandle, carvel]) {
    await clips.button('Upload', product).click();
    await clips.button('Open', product).waitFor();
  }
  expect(online.storage.shares.map(share => share.bytes.equals(bytes))).toEqual([true]);
  await expect
    .poll(() => online.browser.opened.filter(link => link.includes('share-1')))
    .toHaveLength(2);
  await clips.closeDialog();
});

test('and upright with "Fade", beside the first one', exportLimit, async () => {
  await clips.button('Fade').click();
  await clips.button('Export').click();
  await clips.dialog
    .getByRole('radio', { name: '720p', checked: true })
    .waitFor({ state: 'attached' });
  await clips.dialog.getByRole('textbox', { name: 'Name' }).fill('Up: right?');
  await press('Vertical');
  await exportQuickly('Export Vertical');
  await waitForExport();
  await expectReel(join(videos, 'Up right.mp4'), [720, 1280]);
  expect(readdirSync(videos)).toHaveLength(4);
  await clips.closeDialog();
});

test('a dropped film whose picture the browser can’t play says so; selected clips are deleted together', async () => {
  const film = join(folder, 'prores.mov');
  await makeMedia('testsrc2=s=160x90:d=1', '-i', music, '-c:v', 'prores', film);
  await dropFiles(main, [film, music], (await clips.tiles.first().boundingBox())!);
  await expect.poll(() => clips.readOrder()).toEqual([film, replays[0], added, replays[1]]);
  await clips.useTile(0, 'Trim');
  await clips.dialog.getByText('The picture of this file can’t be shown').waitFor();
  await clips.closeDialog();

  await clips.useTile(2, 'Disable clip');
  await clips.button('Enable clip').waitFor();
  await clips.useTile(0, 'Delete');
  await clips.dialog.getByText('Delete all selected clips').click();
  // A replay that comes now was not selected.
  const late = join(folder, 'late.mp4');
  copyFileSync(added, late);
  await call('HighlighterService', 'addClips', [{ path: late }], undefined, 'ReplayBuffer');
  await clips.dialog.getByText('3 clips selected for deletion').waitFor();
  await clips.dialog.getByText('Files that are deleted from your computer: 2').waitFor();
  await press('Delete');
  await expect.poll(() => [film, added, ...replays].filter(existsSync)).toEqual([film, added]);
  await expect.poll(() => clips.readOrder()).toEqual([added, late]);
  await call('HighlighterService', 'removeClip', late);
});

test('a damaged file is named, and keeps a tile until it is deleted', async () => {
  const damaged = join(folder, 'damaged.mp4');
  writeFileSync(damaged, 'No film');
  willChoose(damaged);
  await clips.button('Add Clip').click();
  await clips.dialog
    .getByRole('alert')
    .filter({ hasText: 'damaged.mp4' })
    .getByRole('button')
    .click();
  await clips.tiles.nth(1).getByText('damaged.mp4').waitFor();
  await clips.useTile(1, 'Delete');
  await press('Delete');
  await expect.poll(async () => (await readClips()).map(clip => clip.path)).toEqual([added]);
});
