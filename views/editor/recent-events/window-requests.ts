import { openExternal } from 'shell/client/external';
import { isUrl, warnOfFailure } from 'util/requests';
import { Services } from 'views/services';

export const openWebAddress = (address: string) => isUrl(address) && openExternal(address);

/** Takes the windows that the events page asks for. Pages of the dashboard open with a login. */
export function createWindowHandler() {
  let isMakingLink = false;
  return async (address: string) => {
    const page = /dashboard\/([^/?^]+)/.exec(address)?.[1];
    if (!page) return void openWebAddress(address);
    if (page === 'recent-events')
      return Services.RecentEventsService.actions.openRecentEventsWindow();
    if (isMakingLink) return;
    isMakingLink = true;
    try {
      openExternal(await Services.MagicLinkService.actions.return.getDashboardMagicLink(page));
    } catch (failure) {
      warnOfFailure('Error generating dashboard magic link', failure);
    } finally {
      isMakingLink = false;
    }
  };
}
