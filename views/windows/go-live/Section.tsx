import cx from 'classnames';
import type { ReactNode } from 'react';
import styles from './GoLive.module.css';

interface SectionProps {
  title?: string;
  /** Without frame and title. */
  isSimpleMode?: boolean;
  children?: ReactNode;
}

/** A group of fields. They stay as they are when the frame comes or goes. */
export function Section({ title, isSimpleMode, children }: SectionProps) {
  return (
    <section aria-label={title} className={cx(!isSimpleMode && ['section', styles.section])}>
      {!isSimpleMode && title && <h2>{title}</h2>}
      {children}
    </section>
  );
}
