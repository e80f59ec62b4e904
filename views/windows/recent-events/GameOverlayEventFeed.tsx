import RecentEvents from 'views/editor/recent-events/RecentEvents';
import styles from './GameOverlayEventFeed.module.css';

export default function GameOverlayEventFeed() {
  return (
    <div className={styles.main}>
      <RecentEvents isOverlay />
    </div>
  );
}
