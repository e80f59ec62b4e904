import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { expect, test, vi } from 'vitest';
import { LibraryFontModule } from './library-font';

const { downloads } = vi.hoisted(() => ({
  downloads: new Map<string, { resolve(path: string): void; reject(failure: object): void }>(),
}));

vi.mock('views/services', () => {
  const styles = [{ name: 'Regular' }, { name: 'Bold Italic' }];
  const library = {
    getManifest: async () => ({ families: ['One', 'Two'].map(name => ({ name, styles })) }),
    lookupFontInfo: async () => ({ family: 'One', style: 'Regular' }),
    findStyle: async (family: string, style: string) => ({ file: `${family} ${style}` }),
    downloadFont: (file: string) =>
      new Promise((resolve, reject) => downloads.set(file, { resolve, reject })),
    readFontFile: async (path: string) =>
      path === 'damaged' ? null : { family: path, bold: true, italic: true },
  };
  return { Services: { FontLibraryService: { actions: { return: library } } } };
});

async function open() {
  setStore(new Store());
  downloads.clear();
  const onChosen = vi.fn();
  const selector = new LibraryFontModule('earlier', onChosen);
  await selector.init();
  return { selector, onChosen };
}

const download = (file: string) => vi.waitUntil(() => downloads.get(file));

test('the last choice wins over a slower one before it', async () => {
  const { selector, onChosen } = await open();
  const choices = [selector.choose('Two'), selector.choose('One', 'Bold Italic')];
  (await download('One Bold Italic')).resolve('fast');
  await choices[1];
  (await download('Two Regular')).resolve('slow');
  await choices[0];
  expect(onChosen.mock.calls).toEqual([[{ path: 'fast', face: 'fast', flags: 3 }]]);
});

test('a failed choice says why and goes back to the font in use; the next one works', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { selector, onChosen } = await open();
  const failing = selector.choose('Two');
  (await download('Two Regular')).reject({ error: 'Error: The disk is full' });
  await failing;
  expect({ ...selector.state.getters }).toMatchObject({
    family: 'One',
    isLoading: false,
    error: 'The font could not be loaded: The disk is full',
  });

  const next = selector.choose('Two', 'Bold Italic');
  (await download('Two Bold Italic')).resolve('damaged');
  await next;
  expect(onChosen.mock.calls).toEqual([[{ path: 'damaged', face: 'Arial', flags: 0 }]]);
  expect(selector.state.error).toBe('');
});
