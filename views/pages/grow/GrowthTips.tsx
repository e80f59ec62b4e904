import { Button } from 'antd';
import cx from 'classnames';
import { themeLibraryLink } from 'services/grow/tips';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { isUrl } from 'util/requests';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './Grow.module.css';
import { useShuffled } from './use-shuffled';
import { withAccount } from './with-account';

async function openDashboard(page: string) {
  try {
    openExternal(
      await Services.MagicLinkService.actions.return.getDashboardMagicLink(page, 'tarvo-grow-tab'),
    );
  } catch (failure) {
    console.error('Error generating dashboard magic link', failure);
  }
}

/** The theme library and the dashboard open with the session of an account. */
function follow(link: string) {
  if (isUrl(link)) return openExternal(link);
  withAccount(() => {
    if (link === themeLibraryLink) Services.NavigationService.actions.navigate('BrowseOverlays');
    else void openDashboard(link);
  });
}

export function GrowthTips() {
  const tips = useShuffled(() => Services.GrowService.views.tips);
  return (
    <aside className={styles.growthTipsContainer} aria-label={$t('Growth Tips')}>
      <h2>{$t('Growth Tips')}</h2>
      <Scrollable className={styles.tips}>
        {tips.map(({ title, icon, description, link, cta }) => (
          <article key={title} className={cx(styles.card, styles.tip)}>
            <header className={styles.cardHeader}>
              <i className={icon} aria-hidden />
              <strong>{title}</strong>
            </header>
            {description}
            {link && <Button onClick={() => follow(link)}>{cta}</Button>}
          </article>
        ))}
      </Scrollable>
    </aside>
  );
}
