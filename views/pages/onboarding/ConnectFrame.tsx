import type { ReactNode } from 'react';
import common from './Common.module.css';
import styles from './Connect.module.css';

/** The column in which each screen of the login stands. */
export const ConnectFrame = ({ title, children }: { title?: string; children: ReactNode }) => (
  <div className={styles.pageContainer}>
    <div className={styles.svgBackgrounds} />
    <div className={styles.container}>
      {title && <h1 className={common.titleContainer}>{title}</h1>}
      {children}
    </div>
  </div>
);
