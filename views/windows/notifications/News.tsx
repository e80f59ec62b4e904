/*
 * Shows the announcements as a list of cards. The list is read from the service's live state,
 * while getNews is called on mount and its end only switches the text of an empty list. Leaving
 * the view reports the news as seen.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import type { Announcement } from 'services/announcements';
import { $t } from 'services/i18n';
import { usePromise } from 'views/hooks/timing';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { followAnnouncement, ignoreLostClick } from 'views/shared/announcements';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './Notifications.module.css';

/**
 * The report to the service is not awaited, so a slow or failed one does not hold up the link.
 */
function follow(item: Announcement) {
  Services.AnnouncementsService.actions.return.closeNews(item.id).catch(ignoreLostClick);
  followAnnouncement(item);
  // The settings take the place of this window: closing it would close them.
  const isReplaced = item.linkTarget === 'tarvo' && item.link === 'Settings';
  if (item.closeOnLink && !isReplaced) Services.WindowsService.actions.closeChildWindow();
}

function NewsItem({ item }: { item: Announcement }) {
  // An empty address shows no picture, and one that fails to load is taken out, so no broken image
  // remains.
  const [hasPicture, setHasPicture] = useState(item.thumbnail !== '');
  return (
    <article className={styles.newsItem}>
      {hasPicture && <img src={item.thumbnail} alt="" onError={() => setHasPicture(false)} />}
      <h3>{item.header}</h3>
      <span>{item.subHeader}</span>
      {item.linkTitle && (
        <Button type="primary" block onClick={() => follow(item)}>
          {item.linkTitle}
        </Button>
      )}
    </article>
  );
}

export function News() {
  const { AnnouncementsService } = Services;
  const { news } = useRealmObject(AnnouncementsService.currentAnnouncements);
  const [isLoading, setIsLoading] = useState(true);
  // Loading ends on failure too, or an empty list would say "Loading" for good.
  usePromise(
    () => AnnouncementsService.actions.return.getNews(),
    fetched => fetched.finally(() => setIsLoading(false)),
  );
  // The work is in the cleanup, so it runs when the view goes and not when it opens.
  useEffect(() => () => void AnnouncementsService.actions.seenNews(), []);

  if (news.length === 0) {
    return <h2 className={styles.empty}>{isLoading ? $t('Loading') : $t('No news to show')}</h2>;
  }
  return (
    <Scrollable style={{ height: '100%' }}>
      {news.map(item => (
        <NewsItem key={item.id} item={item} />
      ))}
    </Scrollable>
  );
}
