import { expect, test, vi } from 'vitest';
import { createWindowHandler } from './window-requests';

const { openExternal, openRecentEventsWindow, getDashboardMagicLink } = vi.hoisted(() => ({
  openExternal: vi.fn(),
  openRecentEventsWindow: vi.fn(),
  getDashboardMagicLink: vi.fn(async (page: string) => `https://link.test/${page}`),
}));
vi.mock('shell/client/external', () => ({ openExternal }));
vi.mock('views/services', () => ({
  Services: {
    RecentEventsService: { actions: { openRecentEventsWindow } },
    MagicLinkService: { actions: { return: { getDashboardMagicLink } } },
  },
}));

test('the page gets one link at a time, also after a failure, and opens nothing but the web', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const open = createWindowHandler();
  const dashboard = (path: string) => open(`https://site.test/dashboard/${path}`);
  getDashboardMagicLink.mockRejectedValueOnce(new Error('No token'));
  await dashboard('failing');
  await Promise.all([dashboard('tips?page=2'), dashboard('second')]);
  await dashboard('recent-events?token=1');
  await open('file:///etc/passwd');
  await open('https://elsewhere.test/');
  expect(openExternal.mock.calls.flat()).toEqual([
    'https://link.test/tips',
    'https://elsewhere.test/',
  ]);
  expect(openRecentEventsWindow).toHaveBeenCalledOnce();
});
