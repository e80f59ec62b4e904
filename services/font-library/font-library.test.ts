import { readdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import { expect, test, vi } from 'vitest';
import type { FontLibraryService } from './index';

async function start() {
  const worker = await startWorker(() => [import('./index')]);
  return worker.getService<FontLibraryService>('FontLibraryService');
}

test('every family begins with a regular style whose file is that font', async () => {
  const library = await start();
  const { families } = await library.getManifest();
  expect(families).toHaveLength(12);
  for (const { name, styles } of families) {
    const path = await library.downloadFont(styles[0].file);
    expect(await library.lookupFontInfo(path)).toEqual({ family: name, style: 'Regular' });
    expect(await library.readFontFile(path)).toEqual({
      family: expect.stringContaining(name),
      bold: false,
      italic: false,
    });
  }
});

test('styles are found by name, also from a path of another system; a damaged file reads as none', async () => {
  const library = await start();
  const { file } = await library.findStyle('Lato', 'Bold Italic');
  const [path] = await Promise.all([library.downloadFont(file), library.downloadFont(file)]);
  expect(await library.readFontFile(path)).toEqual({ family: 'Lato', bold: true, italic: true });
  expect(await library.lookupFontInfo('C:\\Fonts\\Oswald_600SemiBold.ttf')).toEqual({
    family: 'Oswald',
    style: 'Semi Bold',
  });

  vi.spyOn(console, 'warn').mockImplementation(() => {});
  writeFileSync(path, 'no font');
  expect(await library.readFontFile(path)).toBeNull();
});

test('no name but the library’s own becomes a file', async () => {
  const library = await start();
  const folder = dirname(await library.downloadFont('Lato_400Regular.ttf'));
  for (const name of ['../Lato_400Regular.ttf', '/etc/passwd', '..', '', 'Unknown.ttf']) {
    await expect(library.downloadFont(name)).rejects.toThrow('has no file');
  }
  expect(readdirSync(folder)).toEqual(['Lato_400Regular.ttf']);
});
