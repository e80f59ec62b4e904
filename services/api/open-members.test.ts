import type { Helper } from 'services/core';
import type { NotificationsService } from 'services/notifications';
import { type Collections, startCollections } from 'services/scene-collections/collections.fixture';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { JsonRpcRequest } from './jsonrpc';

let studio: Collections;

beforeAll(async () => {
  studio = await startCollections();
});
afterEach(() => void vi.restoreAllMocks());

const idOf = (object: object) => (object as Helper)._resourceId;

/** One object of each class that has many. */
function createObjects() {
  const scene = studio.scenes.views.activeScene!;
  const widget = { propertiesManager: 'widget', propertiesManagerSettings: { widgetType: 0 } };
  const item = scene.createAndAddSource(
    'Alerts',
    'browser_source',
    {},
    { sourceAddOptions: widget as object },
  );
  const objects = [
    scene,
    item,
    item.getSource(),
    item.getSelection(),
    scene.createFolder('Folder'),
    studio.selection.views.globalSelection,
    studio.audio.views.getSources()[0],
    studio.hotkeys.getHotkeys()[0],
  ];
  return [...objects.map(idOf), `WidgetSource["${item.sourceId}"]`];
}

test('of every class, outsiders reach nothing that has no place in the list', async () => {
  const classes = Object.entries<{ prototype: object; _isHelperFor?: string }>(
    (await import('app-services')) as never,
  );
  const { getResource } = await import('services/core');
  const { GuardedApi } = await import('./guarded-api');
  const { openMembers } = await import('./open-members');
  const OutsidersApi = class extends GuardedApi {};
  const api = OutsidersApi.instance as InstanceType<typeof OutsidersApi>;
  const objects = createObjects();

  const reached: string[] = [];
  let refused = 0;
  for (const [name, { prototype, _isHelperFor }] of classes) {
    const resource = _isHelperFor ? objects.find(id => id.startsWith(`${name}[`)) : name;
    if (!resource) throw new Error(`The test needs an object of ${name}`);
    const open: readonly string[] | undefined = openMembers[name as keyof typeof openMembers];
    const members = new Set<string>();
    let owner: object = open ? getResource(resource) : prototype;
    for (; owner !== Object.prototype; owner = Object.getPrototypeOf(owner)) {
      for (const member of Object.getOwnPropertyNames(owner)) members.add(member);
    }
    for (const method of members) {
      if (open?.includes(method)) continue;
      const request = { jsonrpc: '2.0', id: 1, method, params: { resource } } as const;
      const code = api.executeServiceRequest(request).error?.code;
      if (code === -32603 || code === -32601) refused++;
      else reached.push(`${name}.${method}`);
    }
  }
  expect(reached).toEqual([]);
  expect(refused).toBeGreaterThan(1000);
});

test.each([
  ['AnnouncementsService', 'openNewsWindow'],
  ['FacebookService', 'openStreamIneligibleHelp'],
  ['HighlighterService', 'notificationAction'],
  ['MagicLinkService', 'openWidgetThemesMagicLink'],
  ['NotificationsService', 'showNotifications'],
  ['OutageNotificationsService', 'openBrowserWindow'],
  ['RecordingModeService', 'showRecordingHistory'],
  ['SettingsService', 'showSettings'],
  ['SourcesService', 'showGuestCamProperties'],
  ['SourcesService', 'showGuestCamPropertiesBySourceId'],
  ['TikTokService', 'openReplaysLink'],
  ['TikTokService', 'pushApplyNotification'],
  ['TroubleshooterService', 'showTroubleshooter'],
  ['TwitterPlatformService', 'openStreamIneligibleHelp'],
])('a click on a notification of the studio runs %s.%s', (resource, method) => {
  const run = vi.spyOn(studio.getService(resource), method as 'init').mockReturnValue();
  const notifications = studio.getService<NotificationsService>('NotificationsService');
  const action: JsonRpcRequest = {
    jsonrpc: '2.0',
    method,
    params: { resource, args: ['argument'] },
  };
  notifications.applyAction(notifications.push({ message: method, action })!.id);
  expect(run).toHaveBeenCalledWith('argument');
});
