import { useEffect } from 'react';
import { useRenderInterval } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** For a list of them, newest first: their ages stay current, and all are read when it goes. */
export function useNotifications() {
  const { NotificationsService } = Services;
  useRenderInterval(() => {}, 60_000);
  useEffect(() => () => void NotificationsService.actions.markAllAsRead(), []);
  return useStoreState(() => NotificationsService.views.getAll());
}
