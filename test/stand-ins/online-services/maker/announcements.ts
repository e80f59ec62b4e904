/*
 * Answers a studio's questions about news, a banner and outages from public fields, and notes
 * which announcements it closes. The fields are read at each request, so a change shows in the
 * next answer. Four routes pass through `admit`, which lets a request without a token in, whereas
 * the outage notice demands that no token comes along.
 */
import type { Account } from '../account';
import { demand } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

type Item = { id: number; header: string } & Record<string, unknown>;

/** What the maker has to say. At first, nothing. */
export class Announcements {
  /** Newest first. */
  news: Item[] = [];
  /**
   * While this is null, the route answers with an empty object.
   */
  banner: Item | null = null;
  outage: unknown = { id: 'none', message: '', disabled: true };
  readonly closed: { announcementId: number; clickType: string }[] = [];

  constructor(private readonly account: Account) {}

  readonly routes: Routes = {
    'GET /api/v5/tarvo/announcements/status': request => {
      this.admit(request, 'clientId');
      const lastRead = Number(request.parameter('lastAnnouncementId'));
      // As the newest come first, this finds the newest unread one: with the ids 5, 4 and 3, and 3
      // read last, it is 5. If the parameter is no number, the comparison with NaN fails and
      // nothing counts as unread.
      const unread = this.news.find(({ id }) => id > lastRead);
      return { newUnreadAnnouncements: !!unread, newUnreadAnnouncement: unread };
    },
    'GET /api/v5/tarvo/announcements/get': request => {
      this.admit(request, 'clientId', 'locale');
      return this.news;
    },
    'GET /api/v5/tarvo/announcement/get': request => {
      this.admit(request, 'clientId', 'locale');
      return this.banner ?? {};
    },
    'POST /api/v5/tarvo/announcement/close': request => {
      this.admit(request);
      const { announcementId, clickType } = request.fields('json', 'clientId', 'announcementId');
      demand(['action', 'dismissal'].includes(clickType), 'a known kind of click');
      this.closed.push({ announcementId: Number(announcementId), clickType });
      return {};
    },
    'GET /outage-notification.json': ({ headers }) => {
      demand(!headers.authorization, 'no token, since the file lies in a public place');
      demand(headers['cache-control'] === 'no-cache', 'a request past all caches');
      return this.outage;
    },
  };

  /** Also while nobody is logged in. */
  private admit(request: ReceivedRequest, ...parameters: string[]) {
    // A token is optional, but one that is sent gets checked.
    if (request.token()) this.account.authorize(request);
    for (const name of parameters) request.parameter(name);
  }
}
