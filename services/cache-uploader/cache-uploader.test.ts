import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startSupport } from 'services/diagnostics/support.fixture';
import { readArchive } from 'test/helpers/archive';
import { expect, test, vi } from 'vitest';

const uploads = /^PUT \/support-archives\//;

test('the archive holds what the support needs, without any secret', async () => {
  const { uploader, online, paths, logIn } = await startSupport({
    files: {
      'service.json': '{"settings":{"key":"abc","server":"rtmp://ann:hunter2@host/live"}}',
      'SceneCollections/old/one.json.bak': 'damaged "https://host/app?app_token=unknown" {',
      'service-login.json': '{"authPassword":"hunter2"}',
      'keys/one': 'key',
    },
  });
  const { widgetToken, apiToken, platforms } = logIn();
  const write = (name: string, text: string) => writeFileSync(join(paths.userData, name), text);
  write('app.log', `before it was known: ${apiToken}`);
  write('SceneCollections/two.json', JSON.stringify({ url: `https://host/box/${widgetToken}` }));
  symlinkSync(join(paths.userData, 'keys/one'), join(paths.userData, 'SceneCollections/link'));

  const key = await uploader.uploadCache();
  expect(key).toMatch(new RegExp(`^\\d{4}-.*\\.\\d{3}Z-${platforms.twitch!.username}\\.zip$`));
  const archive = await readArchive(online.support.archives.get(key)!);
  expect(archive).toMatchObject({
    'app.log': 'before it was known: [hidden]',
    'SceneCollections/two.json': '{"url":"https://host/box/[hidden]"}',
    'SceneCollections/old/one.json.bak': 'damaged "https://host/app?[hidden]" {',
    'service.json': readFileSync(join(paths.userData, 'service-protected.json'), 'utf8'),
  });
  expect(JSON.parse(archive['service.json'])).toEqual({
    settings: { server: 'rtmp://[hidden]@host/live' },
  });
  expect(archive).toHaveProperty(['ephemeral-copy.realm']);
  expect(Object.keys(archive).filter(name => /link|login|keys/.test(name))).toEqual([]);
  expect(readdirSync(paths.temp)).toEqual([]);
});

test('a large archive arrives in parts, without a service file that is damaged', async () => {
  const log = randomBytes(9_000_000).toString('base64');
  const { uploader, online } = await startSupport({
    files: { 'app.log': log, 'service.json': '{"key": "ab', 'service-protected.json': '{}' },
  });
  const key = await uploader.uploadCache();
  expect(key).toMatch(/\dZ\.zip$/);
  expect(online.requestsTo(uploads)).toHaveLength(2);
  const archive = await readArchive(online.support.archives.get(key)!);
  expect(archive['app.log'] === log).toBe(true);
  expect(archive).not.toHaveProperty(['service.json']);
}, 60_000);

test('every failure reaches the caller, and leaves no file', async () => {
  const { uploader, online, paths, env } = await startSupport();
  for (const fault of [403, 'hang-up', 'html'] as const) {
    online.fail(uploads, fault, 1);
    await expect(uploader.uploadCache()).rejects.toThrow();
  }

  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { arrived } = online.hold(uploads);
  const silence = expect(uploader.uploadCache()).rejects.toThrow('silent');
  await arrived;
  await vi.advanceTimersByTimeAsync(20_000);
  await silence;

  env.TARVO_HOSTS = JSON.stringify({ ...JSON.parse(env.TARVO_HOSTS), supportSecret: '' });
  await expect(uploader.uploadCache()).rejects.toThrow('not set');
  expect(online.requestsTo(uploads)).toHaveLength(4);
  expect(readdirSync(paths.temp)).toEqual([]);
});
