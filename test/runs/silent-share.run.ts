import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  createCanvasContext,
  engineProcess,
  setValue,
  signalled,
  signals,
  startEngine,
} from 'test/helpers/engine';
import { eventually } from 'test/helpers/eventually';
import { inspectFilm } from 'test/helpers/film';
import { makeFlashFilm } from 'test/helpers/flash-film';
import { makeFolder } from 'test/helpers/folder';
import { findFreePort } from 'test/helpers/free-port';
import { sleep } from 'util/time';
import { Global, InputFactory, IPC, NodeObs, SceneFactory } from 'velmora';
import { afterAll, expect, test, vi } from 'vitest';

const folder = makeFolder();
const shares = ['one', 'two', 'three'].map(name => join(folder, `silent-share-${name}`));
/** With one at a time in each share, the threads of the engine suffice. */
const filesInShare = 30;

/**
 * A share whose server is gone: whoever asks for a file there in the engine really loses a thread, which waits
 * for somebody to write into a pipe.
 */
function silenceShares() {
  const pipe = join(folder, 'pipe');
  execFileSync('mkfifo', [pipe]);
  const script = join(folder, 'silence.cjs');
  writeFileSync(
    script,
    `const files = require('node:fs');
    const { existsSync, openSync, promises } = files;
    const { open } = promises;
    files.existsSync = path =>
      String(path).includes('silent-share') ? openSync('${pipe}') : existsSync(path);
    for (const name of ['access', 'lstat', 'open', 'readdir', 'readFile', 'realpath', 'stat']) {
      const ask = promises[name];
      promises[name] = (path, ...more) =>
        String(path).includes('silent-share') ? open('${pipe}') : ask(path, ...more);
    }
    require('node:module').syncBuiltinESMExports();`,
  );
  vi.stubEnv('NODE_OPTIONS', `--require=${script}`);
}

afterAll(async () => {
  await IPC.disconnect();
  vi.unstubAllEnvs();
});

test('files on shares that are away hold up neither others, nor a recording, nor the end of the engine', async () => {
  silenceShares();
  startEngine(folder);
  createCanvasContext({ width: 320, height: 180, frameRate: 10 });
  const scene = SceneFactory.create('scene');
  for (const share of shares)
    for (let count = 0; count < filesInShare; count++) {
      const film = { local_file: join(share, `${count}.mp4`) };
      const picture = { file: join(share, `${count}.png`) };
      scene.add(InputFactory.create('ffmpeg_source', `film ${share} ${count}`, film));
      scene.add(InputFactory.create('image_source', `picture ${share} ${count}`, picture));
    }
  const font = { text: 'Hello', custom_font: join(shares[0], 'font.ttf') };
  scene.add(InputFactory.create('text_gdiplus', 'text with a font that is away', font));
  const healthy = [
    InputFactory.create('text_gdiplus', 'text', { text: 'Hello' }),
    InputFactory.create('ffmpeg_source', 'film', { local_file: await makeFlashFilm(folder) }),
  ];
  for (const input of healthy) scene.add(input);
  const sender = { is_local_file: false, input: `udp://127.0.0.1:${await findFreePort()}` };
  scene.add(InputFactory.create('ffmpeg_source', 'a sender that is silent', sender));
  Global.setOutputSource(0, scene.sceneInput);
  await eventually(() => expect(healthy.map(({ width }) => width > 0)).toEqual([true, true]));
  setValue('Output', 'FilePath', join(shares[0], 'replays'));
  NodeObs.OBS_service_startReplayBuffer();
  await signalled('replay-buffer', 'start');
  setValue('Output', 'FilePath', folder);
  NodeObs.OBS_service_startRecording();
  await signalled('recording', 'start');
  // A disk that doesn't answer for ten seconds is given up.
  await sleep(13_000);
  NodeObs.OBS_service_stopRecording();
  await signalled('recording', 'wrote');
  expect(signals.filter(({ code }) => code !== 0)).toEqual([]);
  expect((await inspectFilm(NodeObs.OBS_service_getLastRecording())).length).toBeGreaterThan(12);

  const start = performance.now();
  await IPC.disconnect();
  expect(engineProcess()).toBe(0);
  expect(performance.now() - start).toBeLessThan(10_000);
  expect(execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })).not.toContain(sender.input);
});
