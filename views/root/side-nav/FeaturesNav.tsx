import cx from 'classnames';
import { $t } from 'services/i18n';
import { EAvailableFeatures } from 'services/incremental-rollout';
import {
  compactMenuItemKeys,
  EMenuItemKey,
  ENavName,
  menuTitles,
  type SideNavMenuItem,
  SideNavMenuItems,
} from 'services/side-nav';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { SubMenu } from 'views/shared/SubMenu';
import { AppsNav } from './AppsNav';
import { EditorTabs } from './EditorTabs';
import { FeaturesNavItem } from './FeaturesNavItem';
import { NavIcon, NavMenu } from './NavMenu';
import { handleNavigation } from './navigation';
import styles from './SideNav.module.css';
import { useCurrentItem } from './use-current-item';

/** The open menu has them below "Editor". */
const editorTools = [EMenuItemKey.LayoutEditor, EMenuItemKey.StudioMode];

/** Whether the tools of the editor show there. */
function isBelowEditor() {
  const { views } = Services.SideNavService;
  const isExpanded = views.getExpandedMenuItems(ENavName.TopNav)?.includes(EMenuItemKey.Editor);
  return views.isCustomizable && views.isOpen && Boolean(isExpanded);
}

function isListed({ key, isActive }: SideNavMenuItem) {
  const { IncrementalRolloutService, SideNavService, TransitionsService, UserService } = Services;
  const { views } = SideNavService;
  if (key === EMenuItemKey.Editor) return true;
  if (key === EMenuItemKey.StudioMode && TransitionsService.views.studioMode) {
    return !isBelowEditor();
  }
  if (!isActive) return false;
  if (!UserService.views.isLoggedIn && !views.loggedOutMenuItemKeys.includes(key)) return false;
  if (views.compactView) return compactMenuItemKeys.includes(key);
  if (key === EMenuItemKey.ThemeAudit) {
    return IncrementalRolloutService.views.featureIsEnabled(EAvailableFeatures.themeAudit);
  }
  return !(views.isOpen && editorTools.includes(key as EMenuItemKey));
}

function readMenu() {
  const { state, views } = Services.SideNavService;
  return {
    items: state[ENavName.TopNav].menuItems.filter(isListed),
    hasEditorMenu: views.isCustomizable,
    isOpen: state.isOpen,
    hasTabsAsItems: state.showCustomEditor && !state.isOpen && !state.compactView,
    hasApps: Services.UserService.views.isLoggedIn && !state.compactView,
  };
}

function goToFirstEntry(key: string) {
  const item = Services.SideNavService.views.getMenuItemData(ENavName.TopNav, key);
  if (item) handleNavigation(item.subMenuItems?.[0] ?? item, key);
}

/** The upper menu: the pages of the studio, the tabs of the editor and the apps. */
export function FeaturesNav() {
  const { items, hasEditorMenu, isOpen, hasTabsAsItems, hasApps } = useStoreState(readMenu);
  const current = useCurrentItem();

  function renderItem(item: SideNavMenuItem) {
    const { key } = item;
    const isEditor = key === EMenuItemKey.Editor && hasEditorMenu;
    if (isEditor && hasTabsAsItems) return <EditorTabs key="tabs" />;

    const entries = isEditor
      ? editorTools.map(tool => SideNavMenuItems()[tool])
      : item.subMenuItems;
    if (!entries) {
      return <FeaturesNavItem key={key} menuItem={item} handleNavigation={handleNavigation} />;
    }
    const isActive = current === key && !(isEditor && isOpen);
    return (
      <SubMenu
        key={key}
        title={menuTitles(key) ?? key}
        icon={<NavIcon icon={item.icon} />}
        className={cx({ [styles.active]: isActive })}
      >
        {isEditor && <EditorTabs type="submenu" />}
        {entries.map(entry => (
          <FeaturesNavItem
            key={entry.key}
            menuItem={entry}
            isSubMenuItem
            handleNavigation={handleNavigation}
          />
        ))}
        {key === EMenuItemKey.AppStore && <AppsNav type="enabled" />}
      </SubMenu>
    );
  }

  return (
    <NavMenu
      name={ENavName.TopNav}
      label={$t('Features')}
      className={styles.topNav}
      onClosedSubMenu={goToFirstEntry}
    >
      {items.map(renderItem)}
      {hasApps && <AppsNav />}
    </NavMenu>
  );
}
