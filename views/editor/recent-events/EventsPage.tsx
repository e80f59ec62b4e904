import { useMemo } from 'react';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import BrowserView from 'views/shared/BrowserView';
import { NoEvents } from './RecentEvents';
import styles from './RecentEvents.module.css';
import { createWindowHandler } from './window-requests';

/** The feed as the maker's site shows it. */
export default function EventsPage({
  onWindowRequested,
}: {
  onWindowRequested?: (address: string) => void;
}) {
  const { CustomizationService, UserService } = Services;
  const token = useStoreState(() => UserService.state.auth?.widgetToken);
  const { theme } = useRealmObject(CustomizationService.state);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it names both, and asking blocks the window
  const address = useMemo(() => token && UserService.recentEventsUrl(), [token, theme]);
  return (
    <div className={styles.container}>
      <div className={styles.eventContainer}>
        {address ? (
          <BrowserView
            key={token}
            src={address}
            setLocale
            style={{ position: 'absolute', inset: 0 }}
            onReady={page =>
              page.on('window-requested', onWindowRequested ?? createWindowHandler())
            }
          />
        ) : (
          <NoEvents />
        )}
      </div>
    </div>
  );
}
