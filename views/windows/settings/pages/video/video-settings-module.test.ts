import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import type { CanvasDisplay } from 'services/video/canvas-display';
import {
  formatVideoInfo,
  type VideoInfo,
  verticalDisplayData,
} from 'services/video-settings/video-info';
import { ModuleInstance } from 'views/store/module';
import { expect, test, vi } from 'vitest';
import { VideoSettingsModule } from './video-settings-module';

/**
 * `vi.mock` is moved above the imports, so the object it hands out must be hoisted as well.
 * `openForm` fills this same object later, which has to happen before the module is built, since
 * the module asks for the displays at once.
 */
const Services = vi.hoisted(() => ({}));
vi.mock('views/services', () => ({ Services }));

// View state needs a store.
setStore(new Store());

/** The horizontal canvas is 1920x1080, scaled to 1280x720, unless `video` says otherwise. */
function openForm(video: Partial<VideoInfo> = {}, display: CanvasDisplay = 'horizontal') {
  const sizes = { baseWidth: 1920, baseHeight: 1080, outputWidth: 1280, outputHeight: 720 };
  const canvases = {
    horizontal: { ...verticalDisplayData, ...sizes, ...video },
    vertical: { ...verticalDisplayData },
  };
  const read = (name = display) => formatVideoInfo(canvases[name]);
  // Changes the canvas in place, so that the next `read` sees the patch.
  const setSettings = (patch: object, name: CanvasDisplay) => Object.assign(canvases[name], patch);
  Object.assign(Services, {
    WindowsService: { getDisplays: () => [{ bounds: { width: 2560, height: 1440 } }] },
    VideoSettingsService: {
      actions: { setSettings },
      // A getter, so that the module gets the sizes as they are after its own writes. A plain
      // value would freeze them at the start.
      get values() {
        return { horizontal: read('horizontal'), vertical: read('vertical') };
      },
    },
  });
  const form = new ModuleInstance(VideoSettingsModule, [display]).exposed;
  return { form, read, readSizes: () => `${read().baseRes} ${read().outputRes}` };
}

// The first vertical choice turns both sizes. After that, 720x1280 has the same shape as what is
// stored and changes the output alone. In the last case the output stands on `custom`, which keeps
// the choice of a base from changing it.
test.each([
  { choices: ['outputRes 640x360'], sizes: '1920x1080 640x360' },
  { choices: ['baseRes 1080x1920'], sizes: '1080x1920 1080x1920' },
  { choices: ['baseRes 1080x1920', 'outputRes 720x1280'], sizes: '1080x1920 720x1280' },
  { choices: ['baseRes 1080x1920', 'baseRes 1920x1080'], sizes: '1920x1080 1920x1080' },
  { choices: ['outputRes custom', 'baseRes 1080x1920'], sizes: '1080x1920 1280x720' },
])('choosing $choices gives $sizes', ({ choices, sizes }) => {
  const { form, readSizes } = openForm();
  for (const choice of choices)
    form.selectResolution(...(choice.split(' ') as ['baseRes', string]));
  expect(readSizes()).toBe(sizes);
});

// Both limits, 16 and 8192, are themselves allowed. A refused text stays in the field while the
// canvas keeps its size.
test.each([
  { typed: '16x8192', stored: '16x8192' },
  ...['15x720', '1280x8193', '99999x99999', '1280 x 720', '1280X720', ''].map(typed => ({
    typed,
    stored: '1920x1080',
  })),
])('the typed size "$typed" leaves $stored', ({ typed, stored }) => {
  const { form, read } = openForm();
  form.selectResolution('baseRes', 'custom');
  form.setResolution('baseRes', typed);
  expect(read().baseRes).toBe(stored);
  expect(form.values).toMatchObject({ baseRes: 'custom', customBaseRes: typed });
});

test("a monitor's size is on offer, and a size that no list has opens as a custom one", () => {
  const { form } = openForm({ baseWidth: 2560, baseHeight: 1440, outputWidth: 1000 });
  expect(form.resolutions.outputRes[0]).toBe('2560x1440');
  expect(form.values).toMatchObject({
    baseRes: '2560x1440',
    outputRes: 'custom',
    customOutputRes: '1000x720',
  });
});

test('only whole numbers that make a rate from 1 to 1000 are written', () => {
  const { form, read } = openForm();
  // The denominator is 1 here, so 600 is the last rate to be written: 6000 and 60000 are above
  // 1000. The field still holds 60000, which is why 1001 as the denominator later gives
  // 60000-1001, while 60001 would make a rate below 1.
  for (const typed of [6, 60, 600, 6000, 60_000]) form.setFPS('fpsNum', typed);
  expect(read().fpsCom).toBe('600-1');
  for (const typed of [0, -1, 100.5, 60_001]) form.setFPS('fpsDen', typed);
  expect(read().fpsCom).toBe('600-1');
  form.setFPS('fpsDen', 1001);
  expect(read().fpsCom).toBe('60000-1001');

  form.setFPSType(1);
  // 0 and 1001 are out of range and 29.97 is not whole, so the 30-1 that the change of type wrote
  // remains.
  for (const typed of [0, 29.97, 1001]) form.setIntegerFPS(typed);
  expect(read()).toMatchObject({ fpsType: 1, fpsCom: '30-1' });
});

test('the vertical form writes each size alone, and the rate to the horizontal canvas', () => {
  const { form, read, readSizes } = openForm({}, 'vertical');
  form.selectResolution('baseRes', '1080x1920');
  form.setCommonFPS('60-1');
  expect(readSizes()).toBe('1080x1920 720x1280');
  expect(read('horizontal')).toMatchObject({ baseRes: '1920x1080', fpsCom: '60-1' });
});
