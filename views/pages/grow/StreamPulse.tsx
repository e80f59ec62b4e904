import cx from 'classnames';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './Grow.module.css';

const STATS_TO_MAP = () =>
  [
    { title: $t('Average View Time'), key: 'avg_view_times', icon: 'icon-time' },
    { title: $t('Unique Viewers'), key: 'viewers', icon: 'icon-team-2' },
    { title: $t('Chatters'), key: 'chatters', icon: 'icon-user' },
    { title: $t('Chats'), key: 'chats', icon: 'icon-chat-box' },
  ] as const;

export function StreamPulse() {
  const stats = useStoreState(() => ({ ...Services.GrowService.views.analytics.stats }));
  return (
    <section>
      <h2>{$t('Stream Pulse')}</h2>
      <p>
        {$t(
          'Track your growth by taking a look at the past month of your stream (data provided from Twitch)',
        )}
      </p>
      <div className={styles.row}>
        {STATS_TO_MAP().map(({ title, key, icon }) => (
          <article key={key} className={cx(styles.card, styles.pulse)} aria-label={title}>
            <i className={icon} aria-hidden />
            {title}
            <div className={styles.stat}>{String(stats[key] ?? '')}</div>
          </article>
        ))}
      </div>
    </section>
  );
}
