import { defaultTabId } from 'services/layout/tabs';
import { EMenuItemKey, ENavName, type SideNavMenuItem } from 'services/side-nav';
import { Services } from 'views/services';

/** The key that a tab or an app has in a sub-menu. */
export const subKeyOf = (id: string) => `sub-${id}`;

export const recordClick = (target: string) =>
  Services.UsageStatisticsService.actions.recordClick('SideNav2', target);

function toggleStudioMode() {
  const { actions, views } = Services.TransitionsService;
  Services.UsageStatisticsService.actions.recordClick('NavTools', 'studio-mode');
  if (views.studioMode) actions.disableStudioMode();
  else actions.enableStudioMode();
}

function goToPage({ target, trackingTarget, type }: SideNavMenuItem) {
  const { NavigationService, SideNavService, UserService } = Services;
  if (!target) return;
  const isPublic = SideNavService.views.loggedOutMenuItemTargets.includes(target);
  if (!isPublic && !UserService.views.isLoggedIn) return;
  if (trackingTarget) recordClick((trackingTarget === 'themes' && type) || trackingTarget);
  NavigationService.actions.navigate(target, type ? { type } : {});
}

/** Does what an item of the feature menu stands for; `key` becomes the current one. */
export function handleNavigation(item: SideNavMenuItem, key = item.key) {
  if (item.key === EMenuItemKey.StudioMode) return toggleStudioMode();
  // The tabs of one's own may be listed only after a login, which the start may not achieve.
  if (item.key === EMenuItemKey.Editor && !Services.SideNavService.views.isCustomizable) {
    Services.LayoutService.actions.setCurrentTab(defaultTabId);
  }
  goToPage(item);
  Services.SideNavService.actions.setCurrentMenuItem(key);
}

export function openTab(tabId: string, trackingTarget: string, key: string) {
  const { LayoutService, NavigationService, SideNavService } = Services;
  const { actions, views } = SideNavService;
  const isOnScreen =
    NavigationService.state.currentPage === 'Studio' && LayoutService.state.currentTab === tabId;
  if (isOnScreen && views.currentMenuItem === key) return;

  LayoutService.actions.setCurrentTab(tabId);
  actions.setCurrentMenuItem(key);
  NavigationService.actions.navigate('Studio', { trackingTarget });
  if (tabId !== defaultTabId) {
    if (!views.showCustomEditor) actions.toggleSidebarSubmenu(true);
  } else if (views.isOpen && !views.menuItemStatus[EMenuItemKey.Editor]) {
    actions.toggleMenuItem(ENavName.TopNav, EMenuItemKey.Editor, true);
  }
}
