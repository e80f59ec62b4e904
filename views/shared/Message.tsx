import type { ReactNode } from 'react';
import styles from './Message.module.css';

/** A remark in the look of a toast, where it stands. */
export function Message({ type, children }: { type?: string; children?: ReactNode }) {
  return (
    <div role="status" className={styles.message}>
      {type === 'warning' && <i className="icon-error" aria-hidden />} {children}
    </div>
  );
}
