import { startWorker } from 'services/core/worker.fixture';
import type { SettingsPatch, SettingsService } from 'services/settings';
import { beforeEach, expect, test, vi } from 'vitest';

let settings: SettingsService;

beforeEach(async () => {
  const { getService } = await startWorker(() => [
    import('services/settings'),
    import('services/platform-apps'),
  ]);
  settings = getService<SettingsService>('SettingsService');
});

test('the settings window has the engine’s pages between the studio’s own', () => {
  const categories = settings.getCategories();
  expect(categories.slice(0, 3)).toEqual(['General', 'Multistreaming', 'Stream']);
  expect(categories.at(-1)).toBe('Get Support');
  expect(categories.filter(name => name === 'Virtual Webcam')).toHaveLength(1);
  expect(settings.state.Appearance).toEqual({ type: 0, formData: [] });
});

test('a saved value can change the form, and the state follows', () => {
  expect(settings.views.isSimpleOutputMode).toBe(true);
  expect(settings.views.recordingTracks).toEqual([0]);
  expect(settings.views.vodTrack).toBe(0);

  settings.setSettingValue('Output', 'Mode', 'Advanced');
  expect(settings.views.isAdvancedOutput).toBe(true);
  settings.setSettingsPatch({ Output: { RecTracks: 5, TrackIndex: 3, VodTrackEnabled: true } });
  expect(settings.views).toMatchObject({
    streamTrack: 2,
    vodTrack: 1,
    recordingTracks: [0, 2],
    audioTracks: [1, 0, 1, 0, 0, 0],
    recFormat: 'mp4',
  });
});

test('a patch of several categories is told once, when all of it is saved', () => {
  const patch: SettingsPatch = {
    General: { SnapDistance: 12, unknown: 1 },
    Advanced: { ColorFormat: 'P010' },
  };
  const heard = vi.fn(() => settings.views.values);
  settings.settingsUpdated.subscribe(heard);
  settings.setSettingsPatch(patch);
  expect(heard).toHaveBeenCalledExactlyOnceWith(patch);
  expect(heard).toHaveReturnedWith(
    expect.objectContaining({
      General: expect.objectContaining({ SnapDistance: 12 }),
      Advanced: expect.objectContaining({ ColorFormat: 'P010' }),
    }),
  );
  expect(settings.views.hasHDRSettings).toBe(true);
});

test('a form comes back from a save as it was, hidden rows included', () => {
  const { formData } = settings.state.General!;
  const hidden = formData.flatMap(section => section.parameters).filter(field => !field.visible);
  expect(hidden.map(({ name }) => name)).toContain('CenterSnapping');
  settings.setSettings('General', formData);
  expect(settings.state.General!.formData).toEqual(formData);
});
