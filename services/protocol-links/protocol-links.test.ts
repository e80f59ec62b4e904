import { startWorker } from 'services/core/worker.fixture';
import type { NavigationService } from 'services/navigation';
import type { PlatformAppsService } from 'services/platform-apps';
import { createApp } from 'services/platform-apps/app.fixture';
import type { ProtocolLinksService } from 'services/protocol-links';
import type { SettingsService } from 'services/settings';
import type { SideNavService } from 'services/side-nav';
import { loadSideNavServices } from 'services/side-nav/side-nav.fixture';
import type { UserService } from 'services/user';
import { expect, test, vi } from 'vitest';

async function openLinks(links: string[], isLoggedIn = true) {
  const worker = await startWorker(() => [
    import('services/protocol-links'),
    import('services/navigation'),
    ...loadSideNavServices(),
    import('services/platform-apps'),
  ]);
  const user = worker.getService<UserService>('UserService');
  vi.spyOn(user, 'isLoggedIn', 'get').mockReturnValue(isLoggedIn);
  const apps = worker.getService<PlatformAppsService>('PlatformAppsService');
  apps.state.loadedApps.push(createApp('my_app'));
  const service = worker.getService<ProtocolLinksService>('ProtocolLinksService');
  const appLinks: string[] = [];
  service.appProtocolLink.subscribe(({ appId, query }) => appLinks.push(`${appId} ${query}`));
  service.start(links);
  const { currentPage, params } = worker.getService<NavigationService>('NavigationService').state;
  const { currentMenuItem } = worker.getService<SideNavService>('SideNavService').state;
  return { page: [currentPage, params, currentMenuItem], appLinks };
}

const untouched = ['Studio', {}, 'editor'];

test.each([
  {
    link: 'tarvo://library/overlay/123?install=true',
    page: ['BrowseOverlays', { type: 'overlay', id: '123', install: 'true' }, 'themes'],
  },
  { link: 'tarvo://library/a/b/c', page: ['BrowseOverlays', { type: 'a/b', id: 'c' }, 'themes'] },
  { link: 'tarvo://library/overlay', page: untouched },
  {
    link: 'tarvo://app/other',
    page: ['PlatformAppStore', { appId: 'other' }, 'platform-app-store-home'],
  },
  { link: 'tarvo://constructor/x', page: untouched },
  { link: 'tarvo://[', page: untouched },
  { link: '--from=tarvo://library/overlay/123', page: untouched },
])('$link', async ({ link, page }) => {
  expect(await openLinks(['studio', link])).toEqual({ page, appLinks: [] });
});

test('a link to the settings needs no user', async () => {
  const worker = await startWorker(() => [vi.importActual('app-services')]);
  const settings = worker.getService<SettingsService>('SettingsService');
  const showSettings = vi.spyOn(settings, 'showSettings').mockReturnValue();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const links = worker.getService<ProtocolLinksService>('ProtocolLinksService');
  links.start(['tarvo://settings/%', 'tarvo://settings/Scene%20Collections', 'tarvo://settings']);
  expect(warn).toHaveBeenCalledOnce();
  expect(showSettings.mock.calls).toEqual([['Scene Collections'], [undefined]]);
});

test('a link to an app that runs reaches the app, and nothing opens without a user', async () => {
  const link = 'tarvo://app/my_app?to=1';
  expect(await openLinks([link])).toEqual({
    page: ['PlatformAppMainPage', { appId: 'my_app' }, 'my_app'],
    appLinks: ['my_app to=1'],
  });
  expect((await openLinks([link], false)).page).toEqual(untouched);
});
