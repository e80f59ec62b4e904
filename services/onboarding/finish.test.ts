import type { OnboardingService } from 'services/onboarding';
import { startCollections } from 'services/scene-collections/collections.fixture';
import type { WindowsService } from 'services/windows';
import { expect, test } from 'vitest';

test.each([
  { name: 'an empty scene', own: [], expected: ['Webcam', 'Game Capture'] },
  { name: 'a scene that is in use', own: ['Logo'], expected: ['Logo'] },
])('a login after the first steps leaves $name with $expected', async ({ own, expected }) => {
  const { collections, scenes, getService } = await startCollections();
  const onboarding = getService<OnboardingService>('OnboardingService');
  const scene = scenes.views.activeScene!;
  for (const name of own) scene.createAndAddSource(name, 'color_source');
  onboarding.start({ isLogin: true });
  collections.newUserFirstLogin = true;
  onboarding.finish();
  expect(scene.getItems().map(({ name }) => name)).toEqual(expected);
});

test('no dialog covers the steps, but one that holds unsaved work stays', async () => {
  const { getService } = await startCollections();
  const windows = getService<WindowsService>('WindowsService');
  const size = { width: 400, height: 300 };
  const staysOpen = [true, false].map(isUnsaved => {
    windows.showWindow({ componentName: 'Settings', size });
    windows.noteUnsaved('child', isUnsaved);
    getService<OnboardingService>('OnboardingService').start({ isLogin: true });
    return windows.state.child.isShown;
  });
  expect(staysOpen).toEqual([true, false]);
});
