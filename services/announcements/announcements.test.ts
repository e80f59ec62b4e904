import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CustomizationService } from 'services/customization';
import type { NotificationsService } from 'services/notifications';
import { startAccount } from 'services/user/account.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';
import type { AnnouncementsService } from '.';
import { readNews } from './announcement';

const day = 24 * 60 * 60_000;
const item = { id: 212, header: 'New themes', link: 'https://example.org/?a=1', linkTarget: 'web' };

async function start({ installedDaysAgo = 8 } = {}) {
  const { online, user, getService } = await startAccount();
  const { paths } = (await import('shell/client/ipc')).getStartRecord();
  writeFileSync(join(paths.userData, 'app.log'), '');
  const now = Date.now;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + installedDaysAgo * day);
  Object.assign(online.announcements, { news: [item], banner: { ...item, id: 7 } });
  const service = getService<AnnouncementsService>('AnnouncementsService');
  return {
    online,
    service,
    getService,
    current: service.currentAnnouncements,
    notifications: getService<NotificationsService>('NotificationsService'),
    logIn: () => user.startAuth('twitch', 'external'),
  };
}

test('a login brings the banner, and a word of the news until they were seen', async () => {
  const { online, service, current, notifications, logIn } = await start();
  const statuses = () => online.requestsTo('GET /api/v5/tarvo/announcements/status');
  await logIn();
  await eventually(() => {
    expect(current.banner?.id).toBe(7);
    expect(notifications.views.getAll()).toMatchObject([
      {
        message: 'New themes',
        subType: 'NEWS',
        lifeTime: -1,
        action: { method: 'openNewsWindow' },
      },
    ]);
  });

  service.seenNews();
  expect(service.state.lastReadId).toBe(145);
  await service.getNews();
  await service.getNews();
  expect(online.requestsTo('GET /api/v5/tarvo/announcements/get')).toHaveLength(1);
  service.seenNews();
  await logIn();
  await eventually(() =>
    expect(statuses().map(({ query }) => query.lastAnnouncementId)).toEqual(['145', '212']),
  );
});

test.each([
  { name: 'in the first week', installedDaysAgo: 6.9, enableAnnouncements: true },
  { name: 'when switched off', installedDaysAgo: 8, enableAnnouncements: false },
])('$name only the news that the user asks for are fetched', async options => {
  const { online, service, current, getService, logIn } = await start(options);
  const { enableAnnouncements } = options;
  getService<CustomizationService>('CustomizationService').setSettings({ enableAnnouncements });
  await logIn();
  await service.getBanner();
  await service.getNews();
  expect(current.news).toMatchObject([item]);
  expect(current.banner).toBeNull();
  expect(online.requests.filter(({ call }) => call.includes('announcement'))).toHaveLength(1);
});

test('a dismissed banner goes, also when the maker can not be told', async () => {
  const { online, service, current } = await start();
  await service.getBanner();
  await service.closeBanner('dismissal');
  expect(online.announcements.closed).toEqual([{ announcementId: 7, clickType: 'dismissal' }]);

  await service.getBanner();
  online.fail('POST /api/v5/tarvo/announcement/close', 500);
  await expect(service.closeBanner('action')).rejects.toMatchObject({ status: 500 });
  expect(current.banner).toBeNull();
});

test('answers of a wrong shape bring neither news nor a banner', async () => {
  const { online, service, current } = await start();
  for (const body of [null, 'news', { id: 'x' }, [], [null], [{ id: 3 }], [{ ...item, id: 0 }]]) {
    Object.assign(online.announcements, { news: body, banner: body });
    await Promise.all([service.getNews(), service.getBanner()]);
    expect([current.news, current.banner], JSON.stringify(body)).toEqual([[], null]);
  }
});

test.each([
  ['tarvo', 'Grow?a=1,b=2=3,c', { link: 'Grow', params: { a: '1', b: '2', c: '' } }],
  ['tarvo', 'Grow?', { link: 'Grow?', params: {} }],
  ['web', 'https://example.org/?a=1', { link: 'https://example.org/?a=1', params: {} }],
])('the link to %s "%s"', (linkTarget, link, expected) => {
  const [read] = readNews([{ id: 1, link, linkTarget }]);
  expect({ link: read.link, params: read.params }).toEqual(expected);
});
