import { Menu } from 'antd';
import cx from 'classnames';
import type { ReactNode } from 'react';
import type { ENavName } from 'services/side-nav';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { keepArrowKeys } from 'views/shared/keep-arrow-keys';
import styles from './SideNav.module.css';

interface NavMenuProps {
  name: ENavName;
  label: string;
  className: string;
  /** The title of a sub-menu was chosen while its entries can't show. */
  onClosedSubMenu(key: string): void;
  children: ReactNode;
}

/** One of the two menus. Its entries need an `eventKey`, since they are wrapped. */
export function NavMenu({ name, label, className, onClosedSubMenu, children }: NavMenuProps) {
  const { SideNavService } = Services;
  const { isOpen, expanded } = useStoreState(() => ({
    isOpen: SideNavService.views.isOpen,
    expanded: SideNavService.views.getExpandedMenuItems(name),
  }));
  const openKeys = (isOpen && expanded) || [];

  function onOpenChange(keys: string[]) {
    const key =
      keys.find(key => !openKeys.includes(key)) ?? openKeys.find(key => !keys.includes(key));
    if (!key) return;
    if (!isOpen) onClosedSubMenu(key);
    SideNavService.actions.expandMenuItem(name, key);
  }

  return (
    <Menu
      mode="inline"
      aria-label={label}
      selectable={false}
      className={cx(styles.menu, className)}
      openKeys={openKeys}
      onOpenChange={onOpenChange}
      onKeyDown={keepArrowKeys}
    >
      {children}
    </Menu>
  );
}

export const NavIcon = ({ icon, leadsOutside }: { icon?: string; leadsOutside?: boolean }) => (
  <span className={styles.icon} aria-hidden>
    <i className={icon} />
    {leadsOutside && <i className={cx('icon-pop-out-3', styles.linkBadge)} />}
  </span>
);
