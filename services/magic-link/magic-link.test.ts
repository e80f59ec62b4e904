import { startWorker } from 'services/core/worker.fixture';
import type { MagicLinkService } from 'services/magic-link';
import { noHosts, startOnlineServices } from 'test/stand-ins/online-services';
import { expect, test, vi } from 'vitest';

const startService = async (env: Record<string, string>) => {
  const worker = await startWorker(
    () => [
      import('services/magic-link'),
      import('services/user'),
      import('services/hosts'),
      import('services/i18n'),
      import('services/usage-statistics'),
    ],
    { env },
  );
  return { ...worker, links: worker.getService<MagicLinkService>('MagicLinkService') };
};

test('links carry a token of their own and lead to the asked page', async () => {
  const online = await startOnlineServices();
  online.fail('GET /api/v5/tarvo/login/token', { body: { login_token: 'login-1' } });
  const { links, sent } = await startService(online.environment);
  const start = /^http:\/\/127\.0\.0\.1:\d+/;
  const path = (link?: string) => link?.replace(start, '');
  expect(path(await links.getDashboardMagicLink())).toBe(
    '/tarvo/magic/dashboard?login_token=login-1&r=',
  );
  expect(path(await links.getDashboardMagicLink('widgets', 'tarvo-grow-tab', 'linux'))).toBe(
    '/tarvo/magic/dashboard?login_token=login-1&r=widgets&refl=tarvo-grow-tab&os=linux',
  );
  expect(path(await links.getMagicSessionUrl('https://a.example/?b=1&c'))).toBe(
    '/tarvo/magic/init-session?login_token=login-1&r=https%3A%2F%2Fa.example%2F%3Fb%3D1%26c',
  );
  expect(online.requests).toHaveLength(3);
  await links.openDonationSettings();
  expect(sent.at(-1)).toEqual(['open-external', expect.stringContaining('r=settings/donation')]);
  await online.stop();
});

test('without the server nothing opens', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { links, sent } = await startService(noHosts);
  await links.openAdvancedAlertTesting();
  expect(await links.getMagicSessionUrl('x')).toBeUndefined();
  expect(warn).toHaveBeenCalledTimes(2);
  expect(sent.map(([channel]) => channel)).not.toContain('open-external');
  await expect(links.getDashboardMagicLink()).rejects.toThrow('fetch failed');
});

test('an answer without a token opens nothing', async () => {
  const online = await startOnlineServices();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { links, sent } = await startService(online.environment);
  for (const fault of ['html', { body: {} }, { body: null }] as const) {
    online.fail('GET /api/v5/tarvo/login/token', fault);
    await links.openDonationSettings();
    expect(await links.getMagicSessionUrl('x')).toBeUndefined();
  }
  expect(sent.map(([channel]) => channel)).not.toContain('open-external');
  await online.stop();
});
