import type { CustomizationService } from 'services/customization';
import { EAvailableFeatures, type IncrementalRolloutService } from 'services/incremental-rollout';
import type { NavigationService } from 'services/navigation';
import type { AppSource, PlatformAppsService } from 'services/platform-apps';
import { createApp } from 'services/platform-apps/app.fixture';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { WidgetType } from 'services/widgets/widgets-data';
import type { WindowsService } from 'services/windows';
import { beforeAll, expect, test, vi } from 'vitest';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio(() => [import('services/tallylines'), import('services/websocket')]);
});

/** The view and the title of what opens for such a source. */
function open(type: string, propertiesManager: string, propertiesManagerSettings = {}) {
  const windows = studio.getService<WindowsService>('WindowsService');
  const show = vi.spyOn(windows, 'showWindow').mockReset().mockReturnValue();
  const options = { propertiesManager, propertiesManagerSettings };
  studio.sources.showSourceProperties(
    studio.sources.createSource('Mine', type, {}, options)!.sourceId,
  );
  return show.mock.calls.flatMap(([{ componentName, title }]) => [componentName, title]);
}

test.each([
  ['ffmpeg_source', 'default', 'SourceProperties', 'Media File'],
  ['image_source', 'default', 'SourcePropertiesDeprecated', 'Image'],
  ['ffmpeg_source', 'replay', 'SourcePropertiesDeprecated', 'Instant Replay'],
  ['text_gdiplus', 'tallylines', 'SourcePropertiesDeprecated', 'Tallyline'],
  ['image_source', 'iconLibrary', 'IconLibraryProperties', 'Image'],
  ['screen_capture', 'iconLibrary', 'ScreenCaptureProperties', 'Screen Capture'],
  ['browser_source', 'platformApp', 'SourcePropertiesDeprecated', 'Browser Source'],
])('%s with the manager %s is edited in %s', (type, manager, view, name) => {
  expect(open(type, manager)).toEqual([view, `Settings for ${name}`]);
});

test('a widget needs an account, and gets the newer window where it has one and the user wants it', () => {
  const viewOf = (widgetType: number) => open('browser_source', 'widget', { widgetType })[0];
  expect(viewOf(WidgetType.ChatBox)).toBeUndefined();
  Object.defineProperties(studio.getService('UserService'), {
    isLoggedIn: { value: true },
    platformType: { value: 'twitch' },
  });
  const rollout = studio.getService<IncrementalRolloutService>('IncrementalRolloutService');
  let isRolledOut = false;
  Object.defineProperty(rollout, 'views', {
    value: {
      featureIsEnabled: (feature: string) =>
        isRolledOut && feature === EAvailableFeatures.modernWidgets,
    },
  });
  expect([WidgetType.ChatBox, WidgetType.AlertBox].map(viewOf)).toEqual([
    'WidgetWindow',
    'AlertBox',
  ]);
  isRolledOut = true;
  expect(viewOf(WidgetType.AlertBox)).toBe('WidgetWindow');
  studio
    .getService<CustomizationService>('CustomizationService')
    .setSettings({ legacyAlertbox: true });
  expect([WidgetType.ChatBox, WidgetType.AlertBox, WidgetType.Poll, 99].map(viewOf)).toEqual([
    'WidgetWindow',
    'AlertBox',
    'Poll',
    undefined,
  ]);
});

test('an app that runs can have its source edited on its own page', () => {
  const clock = { id: 'clock', file: 'a', redirectPropertiesToTopNavSlot: true } as AppSource;
  const app = createApp('app', { sources: [clock] });
  const apps = studio.getService<PlatformAppsService>('PlatformAppsService');
  const openClock = () =>
    open('browser_source', 'platformApp', { appId: 'app', appSourceId: 'clock' });
  apps.state.loadedApps = [app];
  expect(openClock()).toEqual([]);
  const { state } = studio.getService<NavigationService>('NavigationService');
  expect([state.currentPage, state.params.appId]).toEqual(['PlatformAppMainPage', 'app']);
  apps.state.loadedApps = [{ ...app, enabled: false }];
  expect(openClock()[0]).toBe('SourcePropertiesDeprecated');
});

test('every type of the engine can be added and loaded, and has a name to open its window with', async () => {
  const { windowsSources, macSources, SourceDisplayData } = await import('./index');
  const offered = studio.sources.getAvailableSourcesTypes();
  expect(offered.toSorted()).toEqual([...studio.obs.InputFactory.types(), 'scene'].toSorted());
  expect(offered.filter(type => !windowsSources.includes(type))).toEqual([]);
  expect(
    [...windowsSources, ...macSources].filter(type => !SourceDisplayData()[type]?.name),
  ).toEqual([]);
});
