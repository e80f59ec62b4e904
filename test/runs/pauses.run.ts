import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { decodeRaw } from 'test/helpers/film';
import { makeFlashFilm } from 'test/helpers/flash-film';
import { makeFolder } from 'test/helpers/folder';
import { findFreePort } from 'test/helpers/free-port';
import { Preview } from 'test/helpers/preview';
import { endingWithUs, endProcess } from 'test/helpers/processes';
import { ProgramWindow } from 'test/helpers/program-window';
import { SoundServer, toneLevel } from 'test/helpers/sound-server';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import { afterAll, beforeAll, expect, test } from 'vitest';

const folder = makeFolder();
const file = (name: string) => join(folder, name);

let display: PrivateDisplay;
let sound: SoundServer;
let server: RtmpServer;
let studio: RunningStudio;
const endings: (() => unknown)[] = [];

/** All flash white once a second, in a place of their own. */
const tiles = ['window', 'camera', 'film', 'page', 'animation', 'slideshow', 'sender'];
/** The film's sounds with each flash, the others always. */
const tones = { room: 400, speakers: 2000, song: 3000, page: 5000, sender: 7000, film: 1000 };

const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);
const call = (service: string, method: string, ...args: unknown[]) =>
  read(service, `actions.return.${method}(...${JSON.stringify(args)}).then(() => {})`);

const ffmpeg = (...options: string[]) => execFileSync('ffmpeg', ['-y', '-v', 'error', ...options]);
const flashes = (rate: number, size = '160x90') =>
  `color=0x2040a0:s=${size}:r=${rate},drawbox=c=white:t=fill:enable='lt(mod(n,${rate}),${rate / 5})'`;
const tone = (frequency: number) => `aevalsrc=0.05*sin(2*PI*${frequency}*t):c=stereo:s=48000`;

function makeFiles() {
  ffmpeg('-f', 'lavfi', '-i', tone(tones.song), '-t', '20', file('song.wav'));
  ffmpeg('-f', 'lavfi', '-i', flashes(5), '-t', '1', file('animation.gif'));
  for (const colour of ['white', 'black'])
    ffmpeg(
      '-f',
      'lavfi',
      '-i',
      `color=${colour}:s=160x90`,
      '-frames:v',
      '1',
      file(`${colour}.png`),
    );
  const script = `
    const context = new AudioContext(), tone = context.createOscillator(), gain = context.createGain();
    tone.frequency.value = ${tones.page}; gain.gain.value = 0.05;
    tone.connect(gain).connect(context.destination); tone.start();
    const drawing = document.querySelector('canvas').getContext('webgl');
    const draw = () => {
      if (performance.now() % 1000 < 200) drawing.clearColor(1, 1, 1, 1);
      else drawing.clearColor(0.1, 0.2, 0.6, 1);
      drawing.clear(drawing.COLOR_BUFFER_BIT);
      requestAnimationFrame(draw);
    };
    draw();`;
  writeFileSync(
    file('page.html'),
    `<body style="margin:0"><canvas width=160 height=90></canvas><script>${script}</script>`,
  );
}

/** A camera on the network. */
function startSender(address: string) {
  const sender = spawn(
    'setpriv',
    endingWithUs(
      ...['ffmpeg', '-v', 'error', '-re', '-f', 'lavfi', '-i', flashes(15, '320x180')],
      ...['-f', 'lavfi', '-i', tone(tones.sender), '-c:v', 'libx264', '-preset', 'ultrafast'],
      ...['-tune', 'zerolatency', '-g', '15', '-c:a', 'aac', '-f', 'mpegts', address],
    ),
    { stdio: 'ignore' },
  );
  endings.push(() => endProcess(sender));
}

async function addSources() {
  const window = await ProgramWindow.open(display.name, { windowClass: 'Paint', colour: 0x2040a0 });
  let count = 0;
  const flashing = setInterval(() => window.setColour(count++ % 5 ? 0x2040a0 : 0xffffff), 200);
  endings.push(() => clearInterval(flashing));
  const address = `udp://127.0.0.1:${await findFreePort()}`;
  startSender(`${address}?pkt_size=1316`);
  const slides = ['white', 'black'].map(colour => ({ value: file(`${colour}.png`) }));
  const sources: [type: string, settings: object][] = [
    ['screen_capture', { capture_source_list: await window.id(), capture_cursor: false }],
    ['dshow_input', { video_device_id: 'webcam' }],
    ['ffmpeg_source', { local_file: await makeFlashFilm(folder), looping: true }],
    [
      'browser_source',
      { is_local_file: true, local_file: file('page.html'), width: 160, height: 90 },
    ],
    ['image_source', { file: file('animation.gif') }],
    ['slideshow', { files: slides, slideTime: 500, fadeTime: 0 }],
    ['ffmpeg_source', { is_local_file: false, input: address }],
    ['ffmpeg_source', { local_file: file('song.wav'), looping: true }],
  ];
  const scene = await read('ScenesService', 'views.activeSceneId');
  for (const [at, [type, settings]] of sources.entries()) {
    const position = { x: (at % 4) * 480, y: Math.floor(at / 4) * 540 };
    const size = tiles[at] === 'sender' ? 1.5 : 3;
    const initialTransform = { position, scale: { x: size, y: size } };
    const name = tiles[at] ?? 'song';
    await call(
      'EditorCommandsService',
      'executeCommand',
      'CreateNewItemCommand',
      scene,
      name,
      type,
      settings,
      { initialTransform },
    );
  }
}

beforeAll(async () => {
  makeFiles();
  [display, sound, server] = await Promise.all([
    startDisplay('1280x720'),
    SoundServer.start(),
    RtmpServer.start(),
  ]);
  sound.playTone('room', tones.room, 0.05);
  sound.playTone('speakers', tones.speakers, 0.05);
  const devices = { webcam: ['-f', 'lavfi', '-i', flashes(30)] };
  studio = new RunningStudio({
    environment: {
      ...display.environment,
      ...sound.environment,
      TARVO_ENGINE_TEST_DEVICES: JSON.stringify(devices),
    },
  });
  const preview = await Preview.find(studio);
  await call('VideoSettingsService', 'setSettings', { outputWidth: 640, outputHeight: 360 });
  await call('SettingsService', 'setSettingsPatch', {
    Output: { FilePath: folder, RecFormat: 'mkv' },
  });
  await call('StreamSettingsService', 'setSettings', {
    streamType: 'rtmp_custom',
    server: server.address,
    key: 'key',
  });
  await addSources();
  // The browser gets the processors last.
  await waitFor('the page', async () => Math.max(...(await preview.colorAt(1680, 135))) > 100);
});

afterAll(async () => {
  for (const end of endings) await end();
  await studio?.closeAndRemoveData();
  await Promise.all([display?.stop(), sound?.stop(), server?.close()]);
});

/** What is looked at after each pause, and how much of it has each sound at least: the film's has a fifth. */
const [tenths, leastTenths] = [40, 4];

/** What was seen and heard, by the time in the recording. */
async function readRecording(recording: string) {
  const small = 'fps=10,scale=4:4:flags=area,format=gray';
  const whole = 'aresample=48000:async=1:first_pts=0,pan=mono|c0=c0';
  const picture = await decodeRaw(recording, '-vf', small, '-f', 'rawvideo');
  const samples = new Float32Array(
    (await decodeRaw(recording, '-af', whole, '-f', 'f32le')).buffer,
  );
  /** What is missing in the last seconds before that time. */
  return (end: number) => {
    const isFlashing = (_: string, tile: number) => {
      const place = (tile % 4) + Math.floor(tile / 4) * 8;
      const light = Array.from(
        { length: 15 },
        (_, at) => picture[Math.round(end * 10 - at - 1) * 16 + place],
      );
      return Math.max(...light) - Math.min(...light) > 60;
    };
    const isHeard = ([, frequency]: [string, number]) => {
      const pieces = Array.from({ length: tenths }, (_, at) => {
        const until = Math.round(end * 48_000 - at * 4800);
        return toneLevel(samples.subarray(until - 4800, until), frequency);
      });
      return pieces.filter(level => level > 0.02).length >= leastTenths;
    };
    return [
      ...tiles.filter((name, tile) => !isFlashing(name, tile)),
      ...Object.entries(tones)
        .filter(entry => !isHeard(entry))
        .map(([name]) => `the sound of ${name}`),
    ];
  };
}

/** The last one stands for a computer that does so as a whole, its network included. */
const parts = {
  'the main process': (command: string) => command.includes('dist/main'),
  'the worker': (command: string) => command.includes('dist/worker'),
  'the engine': (command: string) => command.includes('dist/engine'),
  'the windows': (command: string) => command.includes('tarvo-client/browser'),
  'the pages on air': (command: string) => command.includes('page-sources'),
  'all captures, decoders and encoders': (command: string) =>
    /^(ffmpeg|pacat|pactl|sh) /.test(command),
  'the whole studio': () => true,
};
/** The sender goes on meanwhile, and all that it has sent is passed over at first. */
const wholePause = { milliseconds: 25_000, after: 10_000 };
const pause = { milliseconds: 6000, after: 5000 };

async function standStill(isPart: (command: string) => boolean, milliseconds: number) {
  const ids = studio.processes.filter(({ command }) => isPart(command)).map(({ pid }) => `${pid}`);
  expect(ids).not.toEqual([]);
  // Some commands may have ended by themselves.
  const signal = (name: string) => spawnSync('kill', ['-s', name, ...ids]);
  signal('STOP');
  await sleep(milliseconds);
  signal('CONT');
}

test('all sources are on air again after each pause of a part, and nobody is told of a fault', async () => {
  const statuses = () => read('StreamingService', 'state');
  await call('StreamingService', 'toggleStreaming');
  await expect.poll(statuses).toMatchObject({ streamingStatus: 'live' });
  await call('StreamingService', 'toggleRecording');
  await expect.poll(statuses).toMatchObject({ recordingStatus: 'recording' });
  const passed = await read<number>(
    'StreamingService',
    `actions.return.getTimeInState('recording')`,
  );
  const start = performance.now() - passed;
  const secondsAfter: Record<string, number> = {};
  for (const [part, isPart] of Object.entries(parts)) {
    const { milliseconds, after } = part === 'the whole studio' ? wholePause : pause;
    await standStill(isPart, milliseconds);
    await sleep(after);
    secondsAfter[part] = (performance.now() - start) / 1000;
  }
  expect(await statuses()).toMatchObject({ streamingStatus: 'live', recordingStatus: 'recording' });
  await call('StreamingService', 'toggleRecording');
  await expect.poll(statuses).toMatchObject({ recordingStatus: 'offline' });

  const files = await read<string[]>(
    'RecordingModeService',
    'views.sortedRecordings.map(recording => recording.filename)',
  );
  expect(files).toHaveLength(1);
  const findMissing = await readRecording(files[0]);
  const missing = Object.entries(secondsAfter).map(([part, time]) => [part, findMissing(time)]);
  expect(missing).toEqual(Object.keys(parts).map(part => [part, []]));

  const notices = await read<string[]>(
    'NotificationsService',
    'views.getAll().map(n => n.message)',
  );
  // Those are true.
  const isTrue = (notice: string) =>
    /frames detected|no signal|Recording has been completed/.test(notice);
  expect(notices.filter(notice => !isTrue(notice))).toEqual([]);
  expect(await read('MessageBoxesService', 'state.boxes')).toEqual([]);
  expect(studio.log).not.toContain('[error]');
}, 240_000);
