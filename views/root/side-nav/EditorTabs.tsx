import cx from 'classnames';
import { defaultTabId } from 'services/layout/tabs';
import { EMenuItemKey } from 'services/side-nav';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { MenuItem } from 'views/shared/MenuItem';
import { NavIcon } from './NavMenu';
import { openTab, subKeyOf } from './navigation';
import styles from './SideNav.module.css';
import { useCurrentItem } from './use-current-item';

/** One item for each tab of the editor. */
export function EditorTabs({ type = 'root' }: { type?: 'root' | 'submenu' }) {
  const { LayoutService, SideNavService } = Services;
  const isOnScreen = useCurrentItem() === EMenuItemKey.Editor;
  const { tabs, currentTab, isEditorOn } = useStoreState(() => ({
    tabs: LayoutService.views.studioTabs,
    currentTab: LayoutService.state.currentTab,
    isEditorOn: SideNavService.views.menuItemStatus[EMenuItemKey.Editor],
  }));
  const isRoot = type === 'root';
  // Else nothing would lead back to it.
  const hasDefault = !isRoot || isEditorOn || currentTab === defaultTabId || tabs.length === 1;

  return tabs
    .filter(tab => hasDefault || tab.key !== defaultTabId)
    .map(({ key: id, title, icon, trackingTarget }) => {
      const key = isRoot ? id : subKeyOf(id);
      const isActive = isOnScreen && id === currentTab;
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
