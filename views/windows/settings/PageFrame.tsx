import { ViewBoundary } from 'views/registry/ViewBoundary';
import styles from './PageFrame.module.css';
import type { SettingsPageProps } from './page-props';
import { pages } from './page-table';
import { CategoryContext } from './use-obs-settings';

/** The page of a category in its frame. A page that fails leaves the rest of the window at work. */
export function PageFrame({ page, ...props }: SettingsPageProps & { page: string }) {
  const View = pages[page]?.View;
  return (
    <div key={page} className={styles.page}>
      <CategoryContext value={page}>
        <ViewBoundary>{View && <View {...props} />}</ViewBoundary>
      </CategoryContext>
    </div>
  );
}
