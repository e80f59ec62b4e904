import type { ReactNode } from 'react';
import styles from './ViewNotice.module.css';

/** Fills the place of a view that can't be shown: says why, above what the user can do. */
export function ViewNotice({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div className={styles.notice}>
      <p>{text}</p>
      {children}
    </div>
  );
}
