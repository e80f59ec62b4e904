import type { Announcement } from 'services/announcements';
import { isAppPage } from 'services/navigation';
import type { SettingsCategory } from 'services/settings/categories';
import { openExternal } from 'shell/client/external';
import { hasView } from 'views/registry/NamedView';
import { Services } from 'views/services';

/** The maker writes for every version of the studio, so a link can name a page that this one lacks. */
export function followAnnouncement({ link, linkTarget, params }: Announcement) {
  const { NavigationService, SettingsService } = Services;
  if (linkTarget !== 'tarvo') openExternal(link);
  else if (link === 'Settings')
    SettingsService.actions.showSettings(params.category as SettingsCategory);
  else if (isAppPage(link) && hasView(link))
    NavigationService.actions.navigate(link, { ...params });
  else console.warn(`An announcement leads to "${link}", which is no page of the studio`);
}

/** Only the maker's count of clicks is the worse for it. */
export const ignoreLostClick = () => console.warn('The maker was not told of a click');
