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
  // The address names the theme.
  useRealmObject(CustomizationService.state);
  return (
    <div className={styles.container}>
      <div className={styles.eventContainer}>
        {token ? (
          <BrowserView
            key={token}
            src={UserService.recentEventsUrl()}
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
