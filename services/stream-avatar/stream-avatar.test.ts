import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { isRunning } from 'test/helpers/processes';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { StreamAvatarService } from '.';

const avatar = 'QuillmarchAIAvatar.exe';
/** Fills more than a pipe, tells its ids and arguments, and has a child. */
const script = `#!/bin/sh
head -c 200000 /dev/zero >&2
sleep 100 &
echo $$ $! > "$0.ids"
echo "$@"
wait
`;

async function start() {
  vi.spyOn(console, 'info').mockReturnValue();
  const online = await startOnlineServices();
  onTestFinished(() => online.stop());
  const home = makeFolder();
  const text = (...path: string[]) => readFileSync(join(home, ...path), 'utf8');
  return {
    online,
    builds: online.helperBuilds,
    home,
    text,
    idsOf: (path: string) =>
      eventually(() =>
        /(\d+) (\d+)\n/
          .exec(text(`${path}.ids`))!
          .slice(1)
          .map(Number),
      ),
    /** Another run of the studio. */
    async run(variables = {}) {
      const { getService } = await startWorker(() => [import('.')], {
        env: { BUILD_MODE: 'test', ...online.environment, ...variables },
        paths: { userData: join(home, 'user-data') },
      });
      return getService<StreamAvatarService>('StreamAvatarService');
    },
  };
}

test('both programs are downloaded, checked and started, and end with their children', async () => {
  const { builds, run, idsOf, home } = await start();
  builds.publishAvatar('1', { [`\\${avatar}`]: script, 'Content\\a #1.pak': 'pak' });
  await builds.publishVision('1', { 'vision.exe': script });
  const service = await run();
  await expect(service.startAvatarProcess()).rejects.toThrow('Avatar UE5 executable not found');
  await expect(service.updateVision()).rejects.toThrow('Manifest not found, cannot update');
  expect([
    await service.isAvatarUpdateAvailable(),
    await service.isVisionUpdateAvailable(),
  ]).toEqual([true, true]);
  const progress = vi.fn();
  await Promise.all([
    service.updateAvatar(progress),
    service.updateVision(),
    service.updateVision(),
  ]);
  const totalBytes = script.length + 3;
  expect(progress).toHaveBeenLastCalledWith({
    percent: 1,
    totalBytes,
    downloadedBytes: totalBytes,
  });
  expect(readdirSync(join(home, 'quillmarch-vision'))).toEqual(['bin', 'manifest.json']);

  await service.startAvatarProcess();
  const first = await idsOf(`quillmarch-avatar/${avatar}`);
  const output = vi.fn();
  await service.startAvatarProcess(true, output);
  expect(isRunning(first[0])).toBe(false);
  await service.startVisionProcess(output, 8123);
  await eventually(() => {
    expect(output).toHaveBeenCalledWith(
      'stdout',
      '-PixelStreamingURL=ws://127.0.0.1:1339 -RenderOffscreen\n',
    );
    expect(output).toHaveBeenCalledWith('stdout', '--port 8123\n');
  });
  const ids = [
    ...(await idsOf(`quillmarch-avatar/${avatar}`)),
    ...(await idsOf('quillmarch-vision/bin/vision.exe')),
  ];
  expect(ids.filter(isRunning)).toHaveLength(4);
  await Promise.all([service.stopAvatarProcess(), service.stopVisionProcess()]);
  await eventually(() => expect([...first, ...ids].filter(isRunning)).toEqual([]));
});

test('a run checks once; a newer build or a damaged manifest asks for an update', async () => {
  const { builds, run, online, home } = await start();
  builds.publishAvatar('1', { [avatar]: script });
  const service = await run();
  await service.isAvatarUpdateAvailable();
  expect(await service.isAvatarUpdateAvailable()).toBe(false);
  expect(await (await run({ AVATAR_ENV: 'local' })).isAvatarUpdateAvailable()).toBe(false);
  expect(online.requests).toHaveLength(1);
  await service.updateAvatar();

  const isAvailable = async () => (await run()).isAvatarUpdateAvailable();
  expect(await isAvailable()).toBe(false);
  builds.avatarManifest.timestamp++;
  expect(await isAvailable()).toBe(true);
  builds.avatarManifest.timestamp--;
  writeFileSync(join(home, 'quillmarch-avatar/manifest.json'), '{"vers');
  expect(await isAvailable()).toBe(true);
});

test('a failed update of the avatar replaces no file, and the next fetches only what is missing', async () => {
  const { builds, run, online, text, home } = await start();
  const update = async () => {
    const service = await run();
    await service.isAvatarUpdateAvailable();
    await service.updateAvatar();
  };
  const installed = () => ['a', 'b', 'c'].map(name => text('quillmarch-avatar', name));
  builds.publishAvatar('1', { a: 'old', b: 'old', c: 'old' });
  await update();

  builds.publishAvatar('2', { a: 'new', b: 'old', c: 'new' });
  online.fail('GET /production/c', { body: 'x' }, 1);
  await expect(update()).rejects.toThrow(
    /^Checksum verification failed for .*c \| \w{64} \| \w{64}$/,
  );
  online.fail('GET /production/c', 'cut', 1);
  await expect(update()).rejects.toThrow();
  expect(installed()).toEqual(['old', 'old', 'old']);
  await update();
  expect(installed()).toEqual(['new', 'old', 'new']);
  expect(['a', 'b'].map(name => online.requestsTo(`GET /production/${name}`).length)).toEqual([
    2, 1,
  ]);

  builds.publishAvatar('3', { a: 'bad', 'in\\..\\..\\outside': 'bad' });
  await expect(update()).rejects.toThrow('leaves');
  expect(installed()[0]).toBe('new');
  expect(existsSync(join(home, 'outside'))).toBe(false);
});

test.each([
  { fault: 'a wrong checksum', patch: { checksum: '00' }, error: 'Checksum verification failed' },
  { fault: 'a version that is a path', patch: { version: '2/../bin' }, error: 'no plain name' },
  { fault: 'a link', mode: 0o120777, error: 'is a link' },
  { fault: 'no program', name: 'other.exe', error: 'ENOENT' },
])('a vision build with $fault leaves the installed one', async ({ patch, mode, name, error }) => {
  const { builds, run, text, home } = await start();
  await builds.publishVision('1', { 'vision.exe': 'old' });
  const first = await run();
  await first.isVisionUpdateAvailable();
  await first.updateVision();

  await builds.publishVision('2', { [name ?? 'vision.exe']: 'new' }, mode);
  Object.assign(builds.visionManifest, patch);
  const second = await run();
  expect(await second.isVisionUpdateAvailable()).toBe(true);
  await expect(second.updateVision()).rejects.toThrow(error);
  expect(readdirSync(join(home, 'quillmarch-vision'))).toEqual(['bin', 'manifest.json']);
  expect(text('quillmarch-vision/bin/vision.exe')).toBe('old');
  expect(JSON.parse(text('quillmarch-vision/manifest.json')).version).toBe('1');
});
