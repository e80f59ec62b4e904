import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startAccount } from 'services/user/account.fixture';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import type { MediaGalleryService } from '.';

const uploads = '/api/v5/tarvo/uploads';

async function start() {
  const { online, user, getService } = await startAccount();
  await user.startAuth('twitch', 'external');
  return { online, gallery: getService<MediaGalleryService>('MediaGalleryService') };
}

test('files go up together or not at all, and can be deleted', async () => {
  const { online, gallery } = await start();
  const folder = makeFolder();
  const paths = ['my clip.MP4', 'bell.mp3', 'notes'].map(name => join(folder, name));
  for (const path of paths) writeFileSync(path, 'four');
  for (const unreadable of [join(folder, 'gone.png'), folder]) {
    await expect(gallery.upload([...paths, unreadable])).rejects.toThrow();
  }

  for (const fault of ['html', 'cut', 500] as const) {
    online.fail(`POST ${uploads}`, fault, 1);
    await expect(gallery.upload(paths)).rejects.toBeDefined();
  }

  online.requests.length = 0;
  const { files, totalUsage, maxFileSize } = await gallery.upload(paths);
  expect(online.requestsTo(`POST ${uploads}`)).toHaveLength(1);
  expect(online.gallery.all.map(({ type, bytes }) => `${type} ${bytes}`)).toEqual([
    'video/mp4 four',
    'audio/mp3 four',
    'application/octet-stream four',
  ]);
  expect(files.slice(0, 5).map(file => [file.filename, file.type, file.isStock])).toEqual([
    ['my clip.MP4', 'image', false],
    ['bell.mp3', 'audio', false],
    ['notes', undefined, false],
    ['beep.wav', 'audio', true],
    ['sun.svg', 'image', true],
  ]);
  expect([totalUsage, maxFileSize]).toEqual([12, 5 * 1024 ** 2]);
  const left = await gallery.deleteFile({ ...files[0], href: `${files[0].href}?v=2` });
  expect(left.files).toEqual(files.slice(1));
});

test('odd names and missing limits do not cost the list; a missing list is a failure', async () => {
  const { online, gallery } = await start();
  const body = [{ href: 'https://cdn.example/100%.png', size: '7' }, { href: 'a/b.ogg' }, null];
  online.fail(`GET ${uploads}`, { status: 200, body });
  online.fail('GET /api/v5/tarvo/user/filelimits', 'html');
  const { files, ...usage } = await gallery.fetchGalleryInfo();
  expect(files.slice(0, 2).map(({ filename }) => filename)).toEqual(['100%.png', 'b.ogg']);
  expect(usage).toEqual({ totalUsage: 7, maxUsage: 1024 ** 3, maxFileSize: 52_428_800 });

  online.fail('GET /api/v5/tarvo/widget/alertbox/stock-media', { status: 200, body: {} });
  await expect(gallery.fetchGalleryInfo()).rejects.toThrow('no list of files');
});
