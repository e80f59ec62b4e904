import type { Announcement, ClickType } from 'services/announcements';
import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { followAnnouncement, ignoreLostClick } from 'views/shared/announcements';
import styles from './Banner.module.css';

function close(clickType: ClickType) {
  Services.AnnouncementsService.actions.return.closeBanner(clickType).catch(ignoreLostClick);
}

function followLink(banner: Announcement) {
  followAnnouncement(banner);
  if (banner.closeOnLink) close('action');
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
      <button type="button" className={`link ${styles.close}`} onClick={() => close('dismissal')}>
        {$t('Dismiss')}
      </button>
    </aside>
  );
}
