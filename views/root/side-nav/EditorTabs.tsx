import cx from 'classnames';
import { defaultTabId } from 'services/layout/tabs';
import { EMenuItemKey } from 'services/side-nav';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { MenuItem } from 'views/shared/MenuItem';
import { NavIcon } from './NavMenu';
import { openTab, subKeyOf } from './navigation';
import styles from './SideNav.module.css';

/** One item for each tab of the editor. */
export function EditorTabs({ type = 'root' }: { type?: 'root' | 'submenu' }) {
  const { LayoutService, NavigationService, SideNavService } = Services;
  const { currentPage } = useRealmObject(NavigationService.state);
  const { tabs, currentItem, isEditorOn } = useStoreState(() => ({
    tabs: LayoutService.views.studioTabs,
    currentItem: SideNavService.views.currentMenuItem,
    isEditorOn: SideNavService.views.menuItemStatus[EMenuItemKey.Editor],
  }));
  const current = currentItem === EMenuItemKey.Editor ? defaultTabId : currentItem;
  const isRoot = type === 'root';

  return tabs
    .filter(tab => !isRoot || isEditorOn || tab.key !== defaultTabId)
    .map(({ key: id, title, icon, trackingTarget }) => {
      const key = isRoot ? id : subKeyOf(id);
      const isActive = currentPage === 'Studio' && [id, subKeyOf(id)].includes(current);
      return (
        <MenuItem
          key={key}
          eventKey={key}
          title={title}
          type={isRoot ? 'item' : 'submenu'}
          icon={<NavIcon icon={icon} />}
          aria-current={isActive}
          className={cx({ [styles.active]: isActive })}
          onClick={() => openTab(id, trackingTarget, key)}
        >
          {title}
        </MenuItem>
      );
    });
}
