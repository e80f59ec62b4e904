import { type ReactNode, useEffect, useRef } from 'react';
import common from './Common.module.css';
import styles from './Connect.module.css';
import { sayTitle } from './say-title';

/** The column in which each screen of the login stands. One without a title has a field that takes the focus. */
export function ConnectFrame({ title, children }: { title?: string; children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (title) sayTitle(page.current?.closest<HTMLElement>('[role=group]'));
  }, [title]);
  return (
    <div ref={page} className={styles.pageContainer}>
      <div className={styles.svgBackgrounds} />
      <div className={styles.container}>
        {title && <h1 className={common.titleContainer}>{title}</h1>}
        {children}
      </div>
    </div>
  );
}
