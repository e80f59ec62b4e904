import { type ConfiguredObject, FilterFactory, InputFactory } from 'obs-api';
import { expect, test, vi } from 'vitest';
import { parsePathFilters } from './path-filters';
import { getPropertiesFormData, setPropertiesFormData } from './property-form';

const getField = (object: ConfiguredObject, name: string) =>
  getPropertiesFormData(object).find(field => field.name === name)!;

test('each kind of property gets its input', () => {
  const media = InputFactory.create('ffmpeg_source', 'media');
  expect(getField(media, 'looping')).toEqual({
    name: 'looping',
    description: 'Loop',
    type: 'OBS_PROPERTY_BOOL',
    value: false,
    enabled: true,
    visible: true,
  });
  expect(getField(media, 'speedPercent')).toMatchObject({
    type: 'OBS_PROPERTY_SLIDER',
    minVal: 1,
    maxVal: 200,
    stepVal: 1,
  });
  expect(getField(media, 'local_file')).toMatchObject({
    type: 'OBS_PROPERTY_FILE',
    filters: [{ name: 'Media Files' }, { name: 'All Files', extensions: ['*'] }],
  });
  expect(getField(media, 'input').visible).toBe(false);

  const page = InputFactory.create('browser_source', 'page');
  expect(getField(page, 'css')).toMatchObject({ type: 'OBS_PROPERTY_TEXT', multiline: true });
  expect(getField(page, 'refreshnocache').type).toBe('OBS_PROPERTY_BUTTON');
  const camera = InputFactory.create('dshow_input', 'camera');
  expect(getField(camera, 'res_type').options).toEqual([
    { description: 'Device Default', value: 0 },
    { description: 'Custom', value: 1 },
  ]);
  expect(getPropertiesFormData(InputFactory.create('screen_capture', 'screen'))).toEqual([]);
});

test('a form that is written back as it was changes nothing', () => {
  for (const type of InputFactory.types()) {
    const input = InputFactory.create(type, type);
    const before = getPropertiesFormData(input);
    setPropertiesFormData(input, before);
    expect(getPropertiesFormData(input), type).toEqual(before);
  }
});

test('a table of colours that can not be used is named in its form', () => {
  const lut = FilterFactory.create('clut_filter', 'lut');
  const files = [
    '',
    'shared-resources/luts/sepia.png',
    'docs/login.png',
    '/dev/zero',
    'missing.png',
  ];
  const warnings = files.map(image_path => {
    lut.update({ image_path });
    return getField(lut, 'image_path_warning').visible;
  });
  expect(warnings).toEqual([false, false, true, true, true]);
  setPropertiesFormData(lut, getPropertiesFormData(lut));
  expect(lut.settings).not.toHaveProperty('image_path_warning');
});

test('the file of a font is a setting of its own in the engine', () => {
  const text = InputFactory.create('text_gdiplus', 'text');
  const font = { face: 'Lato', flags: 1, size: 20 };
  const field = { ...getField(text, 'font'), value: { ...font, path: '/fonts/lato.ttf' } };
  setPropertiesFormData(text, [field]);
  expect(text.settings).toMatchObject({ font, custom_font: '/fonts/lato.ttf' });
  expect(getField(text, 'font').value).toEqual(field.value);
});

test('pressed buttons come first, and are no settings', () => {
  const page = InputFactory.create('browser_source', 'page');
  const act = vi.spyOn(page, 'act').mockImplementation(() => undefined);
  const update = vi.spyOn(page, 'update');
  const button = getField(page, 'refreshnocache');
  expect(setPropertiesFormData(page, [{ ...button, value: false }])).toBeNull();
  expect(act).not.toHaveBeenCalled();
  expect(setPropertiesFormData(page, [{ ...button, value: true }])).toBeNull();
  expect(act).toHaveBeenCalledOnce();
  expect(update).not.toHaveBeenCalled();

  const url = { ...getField(page, 'url'), value: 'https://example.com' };
  expect(setPropertiesFormData(page, [url, { ...button, value: true }])).toEqual({
    url: 'https://example.com',
  });
  expect(act.mock.invocationCallOrder[1]).toBeLessThan(update.mock.invocationCallOrder[0]);
});

test('a list takes its first entry when the engine no longer offers its value', () => {
  const camera = InputFactory.create('dshow_input', 'camera', { res_type: 7 });
  const deviceId = { ...getField(camera, 'video_device_id'), value: '' };
  expect(setPropertiesFormData(camera, [deviceId])).toMatchObject({ res_type: 0 });
  expect(camera.settings.res_type).toBe(0);
});

test('a list that never offers its own value is given up', () => {
  const update = vi.fn();
  const property = {
    name: 'list',
    description: 'Display',
    type: 6,
    value: 'gone',
    details: { items: [{ name: 'A', value: 'a' }] },
    next: () => null,
  };
  const object = { id: 'stubborn', settings: {}, update, properties: { first: () => property } };
  const form = getPropertiesFormData(object as unknown as ConfiguredObject);
  setPropertiesFormData(object as unknown as ConfiguredObject, form);
  expect(update).toHaveBeenLastCalledWith({ list: 'a' });
});

test.each([
  { filter: '', expected: [] },
  { filter: '*.*', expected: [{ name: 'All Files', extensions: ['*'] }] },
  {
    filter: 'Images (small) (*.png *.jpg);;All Files (*.*)',
    expected: [
      { name: 'Images (small)', extensions: ['png', 'jpg'] },
      { name: 'All Files', extensions: ['*'] },
    ],
  },
])('the file filter "$filter" is understood', ({ filter, expected }) => {
  expect(parsePathFilters(filter)).toEqual(expected);
});
