import type { PlatformName } from 'services/platforms';
import { startStudio } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { StreamSettingsPatch, StreamSettingsService } from 'services/settings/streaming';
import type { UserService } from 'services/user';
import { beforeEach, expect, test, vi } from 'vitest';

vi.mock('services/platforms', async original => ({
  ...(await original()),
  getPlatformService: () => ({ fetchStreamKey: async () => 'of-the-account' }),
}));

let stream: StreamSettingsService;
let settings: SettingsService;
let user: UserService;

beforeEach(async () => {
  const { getService } = await startStudio(() => [import('services/settings/streaming')]);
  stream = getService('StreamSettingsService');
  settings = getService('SettingsService');
  user = getService('UserService');
});

test('each canvas has its own target, and a logout leaves no key on either', () => {
  const target = { streamType: 'rtmp_custom', server: 'rtmp://a/live', key: 'one' } as const;
  stream.setSettings({ ...target, platform: 'tiktok' });
  stream.setSettings({ ...target, key: 'two' }, 'vertical');
  stream.setGoLiveSettings({ advancedMode: true });
  expect(stream.settings).toMatchObject({ ...target, platform: 'kick' });
  expect(settings.views.values.StreamSecond).toMatchObject({ ...target, key: 'two' });

  stream.resetStreamSettings();
  expect(stream.settings).toMatchObject({ key: '', server: 'auto', goLiveSettings: null });
  expect(settings.views.values.StreamSecond.key).toBe('');
});

test('of a platform only the choice of it is kept, and other members stay', () => {
  const twitch = { enabled: true, useCustomFields: false };
  stream.setGoLiveSettings({ platforms: { twitch: { ...twitch, title: 'Today' } } });
  stream.setGoLiveSettings({ customDestinations: [] });
  expect(stream.state.goLiveSettings).toEqual({ platforms: { twitch }, customDestinations: [] });
});

test.each<[PlatformName, StreamSettingsPatch, boolean]>([
  ['twitch', {}, true],
  ['twitch', { key: 'of-the-account' }, true],
  ['twitch', { key: 'another' }, false],
  ['twitch', { streamType: 'rtmp_custom', server: 'rtmp://own/live' }, false],
  ['youtube', { platform: 'twitch' }, true],
  ['youtube', { platform: 'youtube', key: 'by-hand' }, true],
  ['youtube', { platform: 'twitch', key: 'by-hand' }, false],
  ['twitch', { key: 'another', protectedModeMigrationRequired: false }, true],
])('the first login with %s and %o leaves protected mode %s', async (platform, patch, expected) => {
  stream.setSettings(patch);
  vi.spyOn(user, 'platformType', 'get').mockReturnValue(platform);
  await stream.migrateOffProtectedModeIfRequired();
  expect(stream.state).toMatchObject({
    protectedModeEnabled: expected,
    protectedModeMigrationRequired: false,
  });
});
