import type { AnnouncementInfo } from 'services/announcements';
import { $t } from 'services/i18n';
import type { AppPage } from 'services/navigation';
import { openExternal } from 'shell/client/external';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import styles from './Banner.module.css';

function followLink({ link, linkTarget, params, closeOnLink }: AnnouncementInfo) {
  if (linkTarget !== 'tarvo') openExternal(link);
  else if (link === 'Settings') Services.SettingsService.actions.showSettings(params.category);
  else Services.NavigationService.actions.navigate(link as AppPage, { ...params });
  if (closeOnLink) Services.AnnouncementsService.actions.closeBanner('action');
}

/** The maker's current announcement, below the title bar. */
export function Banner() {
  const { AnnouncementsService } = Services;
  const { banner } = useRealmObject(AnnouncementsService.currentAnnouncements);
  if (!banner) return null;
  return (
    <aside className={styles.banner} aria-label={banner.header}>
      {banner.thumbnail && <img src={banner.thumbnail} alt="" />}
      <strong>{banner.header}</strong>
      <span>{banner.subHeader}</span>
      <button type="button" className={`link ${styles.link}`} onClick={() => followLink(banner)}>
        {banner.linkTitle}
        <i className="fas fa-arrow-right" aria-hidden />
      </button>
      <button
        type="button"
        className={`link ${styles.close}`}
        onClick={() => AnnouncementsService.actions.closeBanner('dismissal')}
      >
        {$t('Dismiss')}
      </button>
    </aside>
  );
}
