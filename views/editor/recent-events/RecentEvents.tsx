import cx from 'classnames';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { loadOnDemand } from 'views/shared/load-on-demand';
import styles from './RecentEvents.module.css';
import { Toolbar } from './Toolbar';

const EventList = loadOnDemand(() => import('./EventList'));

export const NoEvents = () => (
  <span className={styles.empty}>{$t('There are no events to display')}</span>
);

/** Tips, follows and the like, the newest first. */
export default function RecentEvents({ isOverlay = false }: { isOverlay?: boolean }) {
  const hasEvents = useStoreState(() => Services.RecentEventsService.state.recentEvents.length > 0);
  return (
    <div className={styles.container}>
      {!isOverlay && <Toolbar />}
      <div className={cx(styles.eventContainer, isOverlay && styles.overlay)}>
        {hasEvents ? <EventList /> : <NoEvents />}
      </div>
    </div>
  );
}
