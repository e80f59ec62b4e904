import type { PlatformName } from 'services/platforms';
import type { GoLiveSettingsRecord } from 'services/settings/streaming';
import { expect, test, vi } from 'vitest';
import { startOutputs } from './streaming.fixture';

const platformSettings: Record<string, object> = {
  twitch: { title: '', game: 'Chess' },
  youtube: { title: 'Own title', broadcastId: 'b-1' },
  kick: { title: 'Not enabled' },
};

vi.mock('services/platforms', () => ({
  getPlatformService: (platform: PlatformName) => ({
    apiBase: platform === 'kick' ? '' : `https://${platform}.example`,
    chatUrl: `chat of ${platform}`,
    state: { settings: platformSettings[platform], viewersCount: 3 },
    hasCapability: (name: string) => name === 'dualStream' && platform === 'youtube',
  }),
}));

const on = { enabled: true, useCustomFields: false };
const own = { name: 'Own', url: 'rtmp://own.example:1936/live', enabled: true };

async function start() {
  const outputs = await startOutputs();
  outputs.logIn('twitch', 'youtube', 'kick');
  return outputs;
}

test('the last settings are rebuilt for the platforms that are linked now', async () => {
  const { streaming, streamSettings } = await start();
  const { views } = streaming;
  expect(views.allPlatforms.slice(0, 4)).toEqual(['kick', 'twitch', 'youtube', 'facebook']);
  expect(views).toMatchObject({ enabledPlatforms: ['twitch'], isMultiplatformMode: false });

  const youtube = { ...on, useCustomFields: true, display: 'vertical' } as const;
  streamSettings.setGoLiveSettings({ platforms: { twitch: on, youtube, trovo: on } });
  expect(views.platforms).toMatchObject({
    twitch: { title: 'Own title' },
    youtube: { broadcastId: '', display: 'horizontal' },
    kick: { enabled: false, title: 'Not enabled' },
  });
  expect(platformSettings.youtube).toMatchObject({ broadcastId: 'b-1' });
  expect(views).toMatchObject({
    enabledPlatforms: ['twitch', 'youtube'],
    shouldSetupRestream: true,
    game: 'Chess',
    viewerCount: 6,
    chatUrl: 'chat of twitch',
  });

  streamSettings.setGoLiveSettings({ platforms: { youtube }, customDestinations: [own] });
  streamSettings.setSettings({ protectedModeEnabled: false });
  expect(views).toMatchObject({
    isMultiplatformMode: false,
    enabledPlatforms: [],
    game: '',
    chatUrl: 'chat of twitch',
    enabledCustomDestinationHosts: ['own.example:1936'],
  });
});

test('in dual output each canvas has its targets, also in a form that is being edited', async () => {
  const { streaming, dualOutput } = await start();
  dualOutput.state.dualOutputMode = true;
  const { StreamInfoView } = await import('.');
  const edit = (settings: Partial<GoLiveSettingsRecord>) =>
    new (class extends StreamInfoView {
      override get settings() {
        return { ...this.savedSettings, ...settings };
      }
    })(streaming.state);

  const platforms = { twitch: { ...on, display: 'vertical' } } as const;
  const withOwn = edit({ platforms, customDestinations: [own, { ...own, dualStream: true }] });
  expect(withOwn).toMatchObject({
    horizontalStream: [own.url],
    verticalStream: [own.url, 'twitch'],
    displaysToRestream: ['vertical'],
  });
  expect(withOwn.getCanStreamDualOutput()).toBe(false);
  const horizontal = { ...own, display: 'horizontal' } as const;
  expect(edit({ platforms, customDestinations: [horizontal] }).getCanStreamDualOutput()).toBe(true);

  for (const platform of ['twitch', 'youtube']) {
    const onBoth = edit({ platforms: { [platform]: { ...on, display: 'both' } } });
    expect(onBoth.getCanStreamDualOutput()).toBe(true);
    expect(onBoth).toMatchObject({
      activeDisplayPlatforms: { horizontal: [platform], vertical: [platform] },
      hasDualStream: platform === 'youtube',
      shouldSetupRestream: false,
    });
  }
});

test('a failed request belongs to the linked platform whose address it has', async () => {
  await start();
  const { createStreamError } = await import('./stream-error');
  const platformOf = (url: string) => createStreamError('UNKNOWN_ERROR', { url }).platform;
  expect(platformOf('https://twitch.example/users')).toBe('twitch');
  expect(platformOf('https://trovo.example/users')).toBeUndefined();
});
