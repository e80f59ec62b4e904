import type { MessageBoxesService } from 'services/message-boxes';
import type { OnboardingService } from 'services/onboarding';
import type { SceneCollectionsService } from 'services/scene-collections';
import { startEmptyStudio } from 'services/scenes/studio.fixture';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { WindowsService } from 'services/windows';
import { eventually } from 'test/helpers/eventually';
import type { StartOptions } from 'test/helpers/start-record';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { expect, onTestFinished, vi } from 'vitest';
import type { UserService } from '.';

export const linksCall = 'GET /api/v5/restream/user/info';
export const exchangeCall = 'GET /api/v5/tarvo/auth/data';

/** Every service against the stand-in, before the start has logged anybody in or loaded a scene. */
export async function startAccount(
  getEnvironment = (online: OnlineServices): object => online.environment,
  options: StartOptions = {},
) {
  const online = await startOnlineServices();
  for (const level of ['debug', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  const studio = await startEmptyStudio(() => [vi.importActual('app-services')], {
    env: { BUILD_MODE: 'test', ...getEnvironment(online) },
    ...options,
  });
  const { getService } = studio;
  const user = getService<UserService>('UserService');
  onTestFinished(async () => {
    vi.useRealTimers();
    user.dropRecord();
    vi.restoreAllMocks();
    await online.stop();
  });

  const ipc = (await import('shell/client/ipc')).getIpc();
  const send = ipc.send;
  vi.spyOn(ipc, 'send').mockImplementation((channel, ...args) => {
    send(channel, ...args);
    if (channel === 'open-external') online.browser.open(String(args[0])).catch(() => {});
  });
  vi.spyOn(ipc, 'invoke').mockResolvedValue(undefined);
  const windows = getService<WindowsService>('WindowsService');
  vi.spyOn(windows, 'setWindowOnTop').mockReturnValue();
  vi.spyOn(windows, 'isFocused').mockReturnValue(false);
  const boxes = getService<MessageBoxesService>('MessageBoxesService');

  return {
    ...studio,
    online,
    user,
    boxes,
    collections: getService<SceneCollectionsService>('SceneCollectionsService'),
    stream: getService<StreamSettingsService>('StreamSettingsService'),
    showsLogin: vi
      .spyOn(getService<OnboardingService>('OnboardingService'), 'start')
      .mockReturnValue(),
    messages: () => boxes.state.boxes.map(({ message }) => message),
    sceneNames: () => studio.scenes.views.scenes.map(({ name }) => name),

    /** Begins a login whose page waits for the test; `callback` is where the studio listens. */
    async beginLogin() {
      const { browser } = online;
      browser.answer = null;
      const known = browser.opened.length;
      const before = browser.address;
      const result = user.startAuth('twitch', 'external');
      const entrance = await eventually(() => new URL(browser.opened[known]));
      await eventually(() => expect(browser.address).not.toBe(before));
      return { result, entrance: entrance.href, callback: `${entrance.origin}/` };
    },
  };
}
