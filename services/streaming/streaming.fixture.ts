import type { OutputSignalInfo } from 'obs-api';
import type { Observable } from 'rxjs';
import type { MessageBoxesService } from 'services/message-boxes';
import type { NotificationsService } from 'services/notifications';
import type { PlatformName } from 'services/platforms';
import { startStudio } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { SignalsService } from 'services/signals-manager';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import { setLoggedIn } from 'services/user/auth.fixture';
import { afterEach, vi } from 'vitest';
import type { StreamingService } from '.';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const engineOrders = [
  'startStreaming',
  'stopStreaming',
  'startRecording',
  'stopRecording',
  'splitFile',
  'startReplayBuffer',
  'stopReplayBuffer',
  'processReplayBufferHotkey',
] as const;

export function collect<T>(events: Observable<T>): T[] {
  const seen: T[] = [];
  events.subscribe(event => seen.push(event));
  return seen;
}

/** The test plays the engine's outputs and the clock: it takes the orders, and sends the signals. */
export async function startOutputs(loadMore: () => Promise<object>[] = () => []) {
  const studio = await startStudio(() => [
    import('services/api/jsonrpc'),
    import('services/grow'),
    import('services/message-boxes'),
    import('services/notifications'),
    import('services/platforms/youtube'),
    import('services/recording-mode'),
    import('services/restream'),
    import('services/settings/output'),
    import('services/settings/streaming'),
    import('services/video-encoding-optimizations'),
    ...loadMore(),
  ]);
  const { getService } = studio;
  const { NodeObs } = studio.obs;
  vi.useFakeTimers({
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval'],
  });
  for (const level of ['debug', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();

  const orders: string[] = [];
  for (const order of engineOrders) {
    vi.spyOn(NodeObs, `OBS_service_${order}`).mockImplementation((...args: unknown[]) => {
      orders.push([order, ...args].join(' '));
    });
  }
  const statistics = getService<UsageStatisticsService>('UsageStatisticsService');
  vi.spyOn(statistics, 'recordAnalyticsEvent').mockReturnValue();
  const boxes = getService<MessageBoxesService>('MessageBoxesService');

  /** Signals by name; what differs from a success comes last. */
  const signalsOf =
    (output: Pick<OutputSignalInfo, 'type' | 'service'>) =>
    (signals: string, rest: Partial<OutputSignalInfo> = {}) => {
      for (const signal of signals.split(' ') as OutputSignalInfo['signal'][]) {
        const info = { ...output, signal, code: 0, error: '', ...rest };
        getService<SignalsService>('SignalsService').handOut(info);
      }
    };

  return {
    ...studio,
    streaming: getService<StreamingService>('StreamingService'),
    settings: getService<SettingsService>('SettingsService'),
    streamSettings: getService<StreamSettingsService>('StreamSettingsService'),
    notifications: getService<NotificationsService>('NotificationsService').views,
    recordEvent: vi.spyOn(statistics, 'recordEvent').mockResolvedValue(),
    boxes: boxes.state,
    /** Those since the last call. */
    takeOrders: () => orders.splice(0),
    stream: signalsOf({ type: 'streaming', service: 'default' }),
    verticalStream: signalsOf({ type: 'streaming', service: 'vertical' }),
    recording: signalsOf({ type: 'recording' }),
    replayBuffer: signalsOf({ type: 'replay-buffer' }),
    virtualCamera: signalsOf({ type: 'virtual-camera' }),
    finishFile(path: string, durationMs?: number) {
      vi.spyOn(NodeObs, 'OBS_service_getLastRecording').mockReturnValue(path);
      signalsOf({ type: 'recording' })('wrote', { durationMs });
    },
    async press(button: string) {
      const [box] = boxes.state.boxes;
      boxes.answer(box.id, box.buttons!.indexOf(button));
      await vi.advanceTimersByTimeAsync(0);
    },
    logIn(primaryPlatform: PlatformName, ...others: PlatformName[]) {
      setLoggedIn(getService<UserService>('UserService'), primaryPlatform, ...others);
    },
  };
}
