import { startWorker } from 'services/core/worker.fixture';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let online: Awaited<ReturnType<typeof startOnlineServices>>;
let statistics: UsageStatisticsService;

/** Names of the events of each batch. */
const batches = () =>
  online.requests
    .filter(({ call }) => call === 'POST /tarvo/data/ping')
    .map(({ body }) =>
      (body as { analyticsTokens: { event: string }[] }).analyticsTokens.map(({ event }) => event),
    );

beforeEach(async () => {
  online = await startOnlineServices();
  const worker = await startWorker(
    () => [
      import('services/usage-statistics'),
      import('services/user'),
      import('services/hosts'),
      import('services/i18n'),
    ],
    { env: { TARVO_VERSION: '2.0.0', ...online.environment } },
  );
  statistics = worker.getService<UsageStatisticsService>('UsageStatisticsService');
});

afterEach(async () => {
  vi.useRealTimers();
  await online.stop();
});

test('a usage event leaves at once, without a name for who is not logged in', async () => {
  await statistics.recordEvent('crash', { where: 'here' });
  const [{ call, headers, body }] = online.requests;
  expect(call).toBe('POST /api/v5/tarvo/log');
  expect(headers.authorization).toBeUndefined();
  expect(body).toEqual({
    event: 'crash',
    version: '2.0.0',
    tarvo_user_id: expect.stringMatching(/^[0-9a-f-]{36}$/),
    data: '{"where":"here","os":"linux"}',
  });
});

test('analytics events gather for 30 seconds, the last ones leave with the session', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  const batchArrives = async (count: number) => {
    while (batches().length < count) await new Promise(resolve => setImmediate(resolve));
  };
  statistics.recordClick('Footer', 'help');
  await pass(0);
  await batchArrives(1);
  statistics.recordShown('Footer', 'tip');
  await pass(29_999);
  statistics.recordAnalyticsEvent('Hardware', {});
  await pass(1);
  await batchArrives(2);
  expect(batches()).toEqual([['Click'], ['Shown', 'Hardware']]);

  statistics.recordFeatureUsage('Projector');
  statistics.recordFeatureUsage('Projector');
  await statistics.flushEvents();
  const { analyticsTokens } = online.requests.at(-1)!.body as { analyticsTokens: unknown[] };
  expect(analyticsTokens).toMatchObject([
    { event: 'Session', product: 'TARVO', value: { features: ['Projector'] } },
  ]);
});
