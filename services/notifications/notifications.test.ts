import { startWorker } from 'services/core/worker.fixture';
import type { NotificationsService } from 'services/notifications';
import { beforeEach, expect, test, vi } from 'vitest';

let notifications: NotificationsService;

beforeEach(async () => {
  const { getService } = await startWorker(() => [
    import('services/notifications'),
    import('services/api/jsonrpc'),
  ]);
  notifications = getService('NotificationsService');
});

test('a singleton is refused after its message was read, and uses no id', () => {
  notifications.markAsRead(notifications.push({ message: 'Muted' })!.id);
  expect(notifications.push({ message: 'Muted', singleton: true })).toBeUndefined();
  expect(notifications.push({ message: 'Other', lifeTime: undefined })).toMatchObject({
    id: 2,
    lifeTime: 8000,
  });
});

test('reading all tells of the unread ones, newest first, and only once', () => {
  for (const message of ['a', 'b', 'c']) notifications.push({ message });
  notifications.markAsRead(2);
  const heard = vi.fn();
  notifications.notificationRead.subscribe(heard);
  notifications.markAsRead(99);
  notifications.markAllAsRead();
  notifications.markAllAsRead();
  expect(heard.mock.calls).toEqual([[[3, 1]]]);
  expect(notifications.views.getUnread()).toEqual([]);
});

test('an action runs its request, and only the settings are stored', async () => {
  const params = { resource: 'NotificationsService', args: [{ playSound: true }] };
  const action = { jsonrpc: '2.0', id: 1, method: 'setSettings', params } as const;
  notifications.applyAction(notifications.push({ message: 'Click', action })!.id);
  expect(notifications.views.lastNotification?.unread).toBe(true);
  const { storage } = await import('services/core/storage');
  await expect
    .poll(() => storage.getRecord('PersistentStatefulService-NotificationsService'))
    .toEqual({ settings: { playSound: true } });
});
