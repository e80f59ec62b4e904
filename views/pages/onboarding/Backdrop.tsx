import cx from 'classnames';
import { $i } from 'services/utils/media';
import styles from './Backdrop.module.css';

/** A wave along the bottom of a step, and on its high side a picture of the studio. */
export const Backdrop = ({ side }: { side: 'left' | 'right' }) => (
  <div className={cx(styles.backdrop, styles[side])}>
    <svg viewBox="0 0 1200 400" preserveAspectRatio="none" aria-hidden="true">
      <path opacity="0.4" d="M0 400C200 390 400 350 610 240S960-10 1200 10V400z" />
      <path d="M0 400C260 390 470 400 670 320S980 70 1200 90V400z" />
    </svg>
    <img src={$i('images/onboarding/splash.png')} alt="" />
  </div>
);
