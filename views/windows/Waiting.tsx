import { LoadingBars } from 'views/shared/LoadingBars';
import styles from './DialogWindow.module.css';

/** In a window whose view isn't there yet. */
export const Waiting = () => (
  <div className={styles.waiting}>
    <LoadingBars width={30} />
  </div>
);
