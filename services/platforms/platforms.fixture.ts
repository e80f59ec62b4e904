import type { MessageBoxesService } from 'services/message-boxes';
import type { NotificationsService } from 'services/notifications';
import { startStudio } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { GoLiveSettingsRecord, StreamSettingsService } from 'services/settings/streaming';
import type { StreamingService } from 'services/streaming';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import type { StartOptions } from 'test/helpers/start-record';
import { startOnlineServices } from 'test/stand-ins/online-services';
import type { Platform } from 'test/stand-ins/online-services/account';
import { onTestFinished, vi } from 'vitest';
import type { PlatformName } from '.';

const loadPlatformServices = (): Promise<object>[] => [
  import('services/api/jsonrpc'),
  import('services/app'),
  import('services/diagnostics'),
  import('services/dismissables'),
  import('services/grow'),
  import('services/integrations/shared-storage'),
  import('services/integrations/twitter'),
  import('services/markers'),
  import('services/message-boxes'),
  import('services/notifications'),
  import('services/performance'),
  import('services/recording-mode'),
  import('services/restream'),
  import('services/settings/output'),
  import('services/video-encoding-optimizations'),
  import('services/websocket'),
  import('./facebook'),
  import('./instagram'),
  import('./kick'),
  import('./tiktok'),
  import('./trovo'),
  import('./twitch'),
  import('./twitter'),
  import('./youtube'),
];

/** The platforms' services against the stand-in, with a user who has linked these platforms. */
export const startPlatforms = (primary: Platform, ...others: Platform[]) =>
  startPlatformsWith({}, primary, ...others);

/** The same with further services, or with what an earlier run has stored. */
export async function startPlatformsWith(
  { loadMore = () => [], ...options }: StartOptions & { loadMore?: () => Promise<object>[] },
  primary: Platform,
  ...others: Platform[]
) {
  const online = await startOnlineServices();
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    await online.stop();
  });
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const studio = await startStudio(() => [...loadPlatformServices(), ...loadMore()], {
    ...options,
    env: { BUILD_MODE: 'test', ...online.environment },
  });
  const { getService, sent } = studio;
  const { getPlatformService } = await import('.');
  const { StreamTargets } = await import('services/streaming/stream-targets');
  const streaming = getService<StreamingService>('StreamingService');
  const user = getService<UserService>('UserService');
  user.takeRecord(online.account.makeRecord(primary, ...others));
  user.state.loginValidated = true;
  const statistics = getService<UsageStatisticsService>('UsageStatisticsService');
  const windows = getService<WindowsService>('WindowsService');
  vi.spyOn(windows, 'setWindowOnTop').mockReturnValue();
  vi.spyOn(windows, 'keepMainWindowOnTop').mockReturnValue();
  vi.spyOn(windows, 'closeChildWindow').mockResolvedValue();
  vi.spyOn(windows, 'waitForUser').mockResolvedValue();
  const sentOn = (channel: string) =>
    sent.filter(([name]) => name === channel).map(([, first]) => first);

  return {
    ...studio,
    online,
    user,
    getPlatformService,
    streaming,
    streamSettings: getService<StreamSettingsService>('StreamSettingsService'),
    boxes: getService<MessageBoxesService>('MessageBoxesService'),
    analytics: vi.spyOn(statistics, 'recordAnalyticsEvent').mockReturnValue(),
    notices: () =>
      getService<NotificationsService>('NotificationsService').state.notifications.map(
        ({ message }) => message,
      ),
    openedPages: () => sentOn('open-external'),
    hiddenInLog: () => sentOn('log-secrets').flat(),
    /** Where the engine would send that canvas. */
    target(category: 'Stream' | 'StreamSecond' = 'Stream') {
      const { formData } =
        getService<SettingsService>('SettingsService').fetchSettingsFromObs(category);
      const rows = formData.flatMap(({ parameters }) => parameters);
      return Object.fromEntries(rows.map(({ name, value }) => [name, value]));
    },
    /** The platform's step of a go-live, with its own settings and these changes. */
    async prepareStream(platform: PlatformName, changes = {}) {
      const service = getPlatformService(platform);
      const entry = {
        ...service.state.settings,
        enabled: true,
        useCustomFields: false,
        ...changes,
      };
      const settings: GoLiveSettingsRecord = {
        platforms: { [platform]: entry },
        customDestinations: [],
        advancedMode: false,
      };
      await service.beforeGoLive(settings);
      new StreamTargets().write(streaming.views.of(settings).routes);
    },
    dropAccount: () => user.dropRecord(),
  };
}
