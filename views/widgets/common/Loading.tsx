import { Button } from 'antd';
import { $t } from 'services/i18n';
import { LoadingBars } from 'views/shared/LoadingBars';
import styles from './common.module.css';

/** Stands where settings will be. */
export function Loading({ hasFailed, onRetry }: { hasFailed: boolean; onRetry: () => void }) {
  if (!hasFailed) {
    return (
      <div role="status" aria-label={$t('Loading')} className={styles.loading}>
        <LoadingBars width={30} />
      </div>
    );
  }
  return (
    <div role="alert" className={styles.loading}>
      {$t('Failed to load settings')}
      <Button onClick={() => onRetry()}>{$t('Retry')}</Button>
    </div>
  );
}
