import type { AppService } from 'services/app';
import { startWorker } from 'services/core/worker.fixture';
import type { DismissablesService } from 'services/dismissables';
import type { SideNavService } from 'services/side-nav';
import type { UserService } from 'services/user';
import { setLoggedIn } from 'services/user/auth.fixture';
import { expect, test } from 'vitest';
import { ENavName, SideBarTopNavData } from './menu-data';
import { loadSideNavServices } from './side-nav.fixture';

const { TopNav, BottomNav } = ENavName;
const defaultItems = SideBarTopNavData().menuItems;
const defaultKeys = defaultItems.map(({ key }) => key);
const oldAccount = new Date(2022, 11, 7, 23).getTime();
const newAccount = new Date(2022, 11, 8).getTime();

async function start(stored: object = {}) {
  const storage = { 'PersistentStatefulService-SideNavService': JSON.stringify(stored) };
  const { getService } = await startWorker(loadSideNavServices, { storage });
  const user = getService<UserService>('UserService');
  return { nav: getService<SideNavService>('SideNavService'), user, getService };
}

const menuOf = (menuItems: unknown) => ({ version: '1', [TopNav]: { menuItems } });

test.each([
  { name: 'nothing', stored: {} },
  { name: 'another version', stored: { ...menuOf([defaultItems[1]]), version: '0' } },
  {
    name: 'a menu without recordings',
    stored: menuOf(defaultItems.filter(({ key }) => key !== 'recording-history')),
    keys: defaultKeys.toSpliced(5, 2, 'recording-history', 'highlighter'),
  },
  {
    name: 'an item that is gone',
    stored: menuOf(defaultItems.with(0, { key: 'chatbot', isExpanded: false })),
  },
  { name: 'entries that are no items', stored: menuOf([...defaultItems, null, 7]) },
  { name: 'no list', stored: { ...menuOf('editor'), apps: 3 } },
  { name: 'a tab that is gone', stored: { currentMenuItem: 'sub-lost' } },
])('with $name stored, the menu is whole', async ({ stored, keys = defaultKeys }) => {
  const { state } = (await start({ ...stored, isOpen: true })).nav;
  expect(state[TopNav].menuItems.map(({ key }) => key)).toEqual(keys);
  expect(state).toMatchObject({ version: '1', isOpen: true, currentMenuItem: 'editor' });
  expect(state.apps).toEqual([null, null, null, null, null]);
});

test('what the user has switched and pinned is there at the next start', async () => {
  const { nav } = await start();
  const app = (id: string) => ({ id, name: id, isActive: true });
  nav.toggleMenuItem(TopNav, 'themes');
  nav.toggleMenuItem(TopNav, 'highlighter', true);
  nav.expandMenuItem(TopNav, 'editor');
  nav.replaceApp(app('moved'), 0);
  nav.replaceApp(app('removed'), 1);
  nav.replaceApp(app('moved'), 2);
  nav.toggleApp('moved');
  nav.updateAllApps([{ id: 'moved' }]);

  const { views } = (await start(nav.state)).nav;
  expect(views.menuItemStatus).toMatchObject({ themes: false, highlighter: true });
  expect(views.getExpandedMenuItems(TopNav)).toEqual(['editor']);
  expect(views.apps).toEqual([null, null, { ...app('moved'), isActive: false }, null, null]);
});

test('a new account gets the compact menu once, an old one never', async () => {
  const { nav, user } = await start();
  const logIn = (createdAt: number) => {
    user.state.createdAt = createdAt;
    user.userLoginFinished.next();
  };
  logIn(oldAccount);
  expect(nav.state).toMatchObject({ compactView: false, currentMenuItem: 'default' });
  logIn(newAccount);
  expect(nav.state).toMatchObject({ compactView: true, isOpen: true, showCustomEditor: false });
  expect(nav.views.menuItemStatus).toMatchObject({ 'studio-mode': false, themes: true });
  expect(nav.views.getMenuItemData(BottomNav, 'dashboard')).toMatchObject({
    isExpanded: true,
    icon: 'icon-dashboard',
  });
  nav.setCompactView(false);
  logIn(newAccount);
  expect(nav.views.compactView).toBe(false);
});

test('the hints that stay depend on the account and on the first steps', async () => {
  const { nav, user, getService } = await start();
  const hints = getService<DismissablesService>('DismissablesService');
  const cases = [
    { isLoggedIn: true, createdAt: oldAccount, onboarded: false, shown: ['new_side_nav'] },
    { isLoggedIn: true, createdAt: newAccount, onboarded: false, shown: [] },
    { isLoggedIn: false, createdAt: oldAccount, onboarded: true, shown: [] },
    { isLoggedIn: false, createdAt: undefined, onboarded: false, shown: ['login_prompt'] },
  ];
  for (const { isLoggedIn, createdAt, onboarded, shown } of cases) {
    for (const key of Object.keys(hints.state)) delete hints.state[key];
    setLoggedIn(user, ...(isLoggedIn ? (['twitch'] as const) : []));
    user.state.createdAt = createdAt;
    getService<AppService>('AppService').state.onboarded = onboarded;
    nav.handleDismissables();
    expect(['login_prompt', 'new_side_nav'].filter(key => hints.views.shouldShow(key))).toEqual(
      shown,
    );
  }
});
