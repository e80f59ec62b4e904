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

async function follow(link: string) {
  const { MagicLinkService, NavigationService } = Services;
  if (link === themeLibraryLink) return NavigationService.actions.navigate('BrowseOverlays');
  if (isUrl(link)) return openExternal(link);
  try {
    openExternal(
      await MagicLinkService.actions.return.getDashboardMagicLink(link, 'tarvo-grow-tab'),
    );
  } catch (failure) {
    console.error('Error generating dashboard magic link', failure);
  }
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
