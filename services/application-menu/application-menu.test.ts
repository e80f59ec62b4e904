import type { AppService } from 'services/app';
import type { NavigationService } from 'services/navigation';
import { startCollections } from 'services/scene-collections/collections.fixture';
import type { MenuBarEntry } from 'shell/client/menu-bar';
import { expect, test } from 'vitest';

type SentEntry = Omit<MenuBarEntry, 'submenu'> & { clickId?: number; submenu?: SentEntry[] };

async function startMenu(platform: string) {
  const studio = await startCollections(undefined, { platform });
  studio.getService('ApplicationMenuService');
  const sentOn = (channel: string) =>
    studio.sent.filter(([name]) => name === channel).map(([, ...args]) => args);
  return { studio, sentOn };
}

test('only macOS has a menu bar', async () => {
  const { sentOn } = await startMenu('linux');
  expect(sentOn('menu-bar-set')).toEqual([]);
});

test('"Edit" acts on the editor while that has the focus, and on the focused field otherwise', async () => {
  const { studio, sentOn } = await startMenu('darwin');
  const [[menus]] = sentOn('menu-bar-set') as [[SentEntry[]]];
  const edit = menus.find(({ id }) => id === 'edit')!.submenu!;
  const click = (id: string) =>
    studio.receive('menu-bar-click', edit.find(entry => entry.id === id)!.clickId);
  const focusMain = (focused: boolean) =>
    studio.receive('desktop-changed', {
      displays: [],
      windows: [{ windowId: 'main', focused, bounds: { x: 0, y: 0, width: 900, height: 600 } }],
    });
  const nudges = ['nudgeUp', 'nudgeDown', 'nudgeLeft', 'nudgeRight'];
  expect(sentOn('menu-bar-enable').at(-1)).toEqual([nudges, false]);
  const item = studio.scenes.views.activeScene!.createAndAddSource('Block', 'color_source');
  expect(sentOn('menu-bar-enable').at(-1)).toEqual([nudges, true]);

  focusMain(true);
  const app = studio.getService<AppService>('AppService');
  await app.runInLoadingMode(() => click('nudgeRight'));
  expect(item.transform.position.x).toBe(0);
  click('nudgeRight');
  expect(item.transform.position.x).toBe(1);

  focusMain(false);
  for (const id of ['undo', 'nudgeRight', 'delete', 'copy']) click(id);
  focusMain(true);
  const navigation = studio.getService<NavigationService>('NavigationService');
  navigation.navigate('PatchNotes');
  click('undo');
  expect(sentOn('menu-bar-action')).toEqual([['undo:'], ['copy:'], ['undo:']]);
  expect(item.transform.position.x).toBe(1);

  navigation.navigate('Studio');
  click('undo');
  expect(item.transform.position.x).toBe(0);
});
