import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { MessageBoxesService } from 'services/message-boxes';
import { startEmptyStudio } from 'services/scenes/studio.fixture';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { UserService } from 'services/user';
import { createAuth } from 'services/user/auth.fixture';
import { makeFolder } from 'test/helpers/folder';
import { readStoredTexts } from 'util/stored-texts';
import { afterEach, expect, test, vi } from 'vitest';

const userName = 'PersistentStatefulService-UserService';
const auth = createAuth('twitch', 'kick');
const destination = { name: 'Own', url: 'rtmp://own/live', streamKey: 'own-key', enabled: true };
const secrets = /widget-1|api-1|twitch-token|kick-token|own-key|one-stream/;

/** A desktop whose key ring is a folder. As the real one, it finds nothing while it is locked. */
function createDesktop(ring: 'open' | 'missing') {
  const [programs, userData] = [makeFolder(), makeFolder()];
  const [keys, lock] = [join(programs, 'ring'), join(programs, 'locked')];
  mkdirSync(keys);
  const tool = `#!/bin/sh
    [ -e '${lock}' ] && exit 1
    for id; do :; done
    if [ "$1" = store ]; then cat > "${keys}/$id"; else cat "${keys}/$id"; fi`;
  writeFileSync(join(programs, 'secret-tool'), tool, { mode: 0o755 });
  vi.stubEnv('PATH', programs + delimiter + process.env.PATH);
  const setLocked = (isLocked: boolean) => (isLocked ? writeFileSync(lock, '') : rmSync(lock));
  if (ring === 'missing') setLocked(true);
  const readTexts = () => readStoredTexts(join(userData, 'storage'), console.error);

  async function start(storage = readTexts()) {
    const loadMore = () => [import('services/message-boxes')];
    const { getService, sent } = await startEmptyStudio(loadMore, { storage, paths: { userData } });
    return {
      sent,
      user: getService<UserService>('UserService'),
      stream: getService<StreamSettingsService>('StreamSettingsService'),
      boxes: getService<MessageBoxesService>('MessageBoxesService').state,
      async end() {
        await (await import('./vault')).vault.flush();
        await (await import('util/file-writes')).fileWrites.flush();
        return JSON.stringify(readTexts());
      },
    };
  }

  async function storeSecrets() {
    const studio = await start();
    const tiktok = { enabled: true, useCustomFields: false, streamKey: 'one-stream' };
    studio.user.takeRecord(auth);
    studio.stream.setSettings({
      key: 'engine-key',
      goLiveSettings: { platforms: { tiktok }, customDestinations: [destination] },
    });
    return { ...studio, texts: await studio.end() };
  }
  return { start, storeSecrets, setLocked, keys, userData };
}

afterEach(() => vi.unstubAllEnvs());

test.each(['open', 'missing'] as const)(
  'with a key ring that is %s, secrets come back from texts that do not show them',
  async ring => {
    const desktop = createDesktop(ring);
    const { texts, sent } = await desktop.storeSecrets();
    expect(texts).not.toMatch(secrets);
    expect(sent.flatMap(([channel, told]) => (channel === 'log-secrets' ? told : []))).toEqual(
      expect.arrayContaining(['widget-1', 'api-1', 'kick-token', 'own-key', 'engine-key']),
    );
    expect(readdirSync(desktop.keys)).toHaveLength(ring === 'open' ? 1 : 0);
    const files = readdirSync(desktop.userData, { recursive: true }) as string[];
    const modes = files
      .filter(file => file.startsWith('keys/'))
      .map(file => statSync(join(desktop.userData, file)).mode & 0o777);
    expect(modes).toEqual(ring === 'open' ? [] : [0o600]);

    const { user, stream } = await desktop.start();
    expect(user.state.auth).toMatchObject(auth);
    expect(stream.state.goLiveSettings).toMatchObject({
      platforms: { tiktok: { enabled: true, streamKey: '' } },
      customDestinations: [destination],
    });
  },
);

test('a locked ring logs out for this run, says why, and costs nothing', async () => {
  const desktop = createDesktop('open');
  await desktop.storeSecrets();
  desktop.setLocked(true);
  const locked = await desktop.start();
  await locked.user.autoLogin();
  expect(locked.user.state.auth).toBeUndefined();
  expect(locked.boxes.boxes[0].message).toMatch(/key ring is locked.*own destinations.* off/s);
  locked.user.SET_IS_RELOG(true);
  locked.stream.setSettings({ title: 'Changed' });
  await locked.end();

  desktop.setLocked(false);
  const { user, stream } = await desktop.start();
  expect(user.state.auth).toMatchObject(auth);
  expect(stream.state).toMatchObject({
    title: 'Changed',
    goLiveSettings: { customDestinations: [destination] },
  });
});

test('a destination whose key is locked is off, and comes back unless it got another key', async () => {
  const desktop = createDesktop('open');
  const { stream, end } = await desktop.start();
  // They share a server.
  const [one, two] = ['one', 'two'].map(streamKey => ({ ...destination, streamKey }));
  stream.setGoLiveSettings({ customDestinations: [one, two] });
  await end();

  desktop.setLocked(true);
  const locked = await desktop.start();
  const found = locked.stream.state.goLiveSettings!.customDestinations!;
  const off = { streamKey: '', enabled: false };
  expect(found).toMatchObject([off, off]);
  const customDestinations = [
    { ...found[0], name: 'Renamed' },
    { ...found[1], streamKey: 'new' },
  ];
  locked.stream.setGoLiveSettings({ customDestinations });
  await locked.end();

  desktop.setLocked(false);
  const { goLiveSettings } = (await desktop.start()).stream.state;
  expect(goLiveSettings!.customDestinations).toEqual([
    expect.objectContaining({ ...one, name: 'Renamed' }),
    expect.objectContaining({ ...two, streamKey: 'new', enabled: false }),
  ]);
});

test('the plain record of an older version is read, and sealed at once', async () => {
  const desktop = createDesktop('open');
  const { widgetToken, apiToken, platforms } = auth;
  const old = { auth: { widgetToken, apiToken, platform: platforms.twitch } };
  const studio = await desktop.start({ [userName]: JSON.stringify(old) });
  const migrated = { apiToken, primaryPlatform: 'twitch', platforms: { twitch: platforms.twitch } };
  expect(studio.user.state.auth).toMatchObject(migrated);
  expect(await studio.end()).not.toMatch(secrets);
  expect((await desktop.start()).user.state.auth).toMatchObject(migrated);
});
