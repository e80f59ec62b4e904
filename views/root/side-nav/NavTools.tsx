import { type ReactNode, useState } from 'react';
import { hasHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { EMenuItemKey, ENavName, menuTitles, type SideNavMenuItem } from 'services/side-nav';
import { Utils } from 'services/utils';
import { openExternal } from 'shell/client/external';
import { getIpc } from 'shell/client/ipc';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { MenuItem } from 'views/shared/MenuItem';
import { SubMenu } from 'views/shared/SubMenu';
import { NavIcon, NavMenu } from './NavMenu';
import styles from './NavTools.module.css';
import { recordClick } from './navigation';
import { PlatformIndicator } from './PlatformIndicator';
import { createDashboardOpener, logIn, offerToLogOut, openSettings } from './tools';

interface NavToolsItemProps {
  menuItem: SideNavMenuItem;
  /** In place of the item's own. */
  icon?: ReactNode;
  type?: 'item' | 'submenu';
  className?: string;
  onClick(): void;
}

function NavToolsItem({ menuItem: { key, icon }, onClick, ...props }: NavToolsItemProps) {
  const title = menuTitles(key) ?? key;
  return (
    <MenuItem
      eventKey={key}
      title={title}
      icon={props.icon ?? (icon && <NavIcon icon={icon} />)}
      type={props.type}
      className={props.className}
      onClick={() => onClick()}
    >
      {title}
    </MenuItem>
  );
}

interface DashboardSubMenuProps {
  subMenuItems?: SideNavMenuItem[];
  openDashboard(page?: string): void;
}

function DashboardSubMenu({ subMenuItems = [], openDashboard }: DashboardSubMenuProps) {
  return subMenuItems.map(item => (
    <NavToolsItem
      key={item.key}
      menuItem={item}
      type="submenu"
      onClick={() =>
        item.type === 'multistream'
          ? openSettings(item.type, 'Multistreaming')
          : openDashboard(item.type)
      }
    />
  ));
}

function LoginMenuItem({ menuItem }: { menuItem: SideNavMenuItem }) {
  const { SideNavService, UserService } = Services;
  const { isLoggedIn, platform, isOpen } = useStoreState(() => ({
    isLoggedIn: UserService.views.isLoggedIn,
    platform: UserService.views.platform,
    isOpen: SideNavService.views.isOpen,
  }));
  return (
    <MenuItem
      eventKey={menuItem.key}
      title={isLoggedIn ? $t('Log Out') : $t('Login')}
      icon={isOpen ? undefined : <NavIcon icon={menuItem.icon} />}
      className={styles.login}
      onClick={isLoggedIn ? offerToLogOut : logIn}
    >
      {isLoggedIn ? (
        isOpen && <PlatformIndicator platform={platform} />
      ) : (
        <span className={styles.loggedOut}>{$t('Login')}</span>
      )}
    </MenuItem>
  );
}

function openHelp() {
  recordClick('help');
  openExternal(Services.UrlService.supportLink);
}

/** The lower menu: what leads out of the editor, and the account. */
export function NavTools() {
  const { items, isLoggedIn } = useStoreState(() => ({
    items: Services.SideNavService.state[ENavName.BottomNav].menuItems,
    isLoggedIn: Services.UserService.views.isLoggedIn,
  }));
  const [openDashboard] = useState(createDashboardOpener);

  function renderItem(item: SideNavMenuItem) {
    const { key } = item;
    const linkIcon = <NavIcon icon={item.icon} leadsOutside />;
    switch (key) {
      case EMenuItemKey.DevTools:
        return (
          Utils.isDevMode() && (
            <NavToolsItem key={key} menuItem={item} onClick={() => getIpc().send('openDevTools')} />
          )
        );
      case EMenuItemKey.Dashboard:
        return (
          isLoggedIn && (
            <SubMenu key={key} title={$t('Dashboard')} icon={linkIcon}>
              <DashboardSubMenu subMenuItems={item.subMenuItems} openDashboard={openDashboard} />
            </SubMenu>
          )
        );
      case EMenuItemKey.GetHelp:
        return (
          hasHost('helpCenter') && (
            <NavToolsItem key={key} menuItem={item} icon={linkIcon} onClick={openHelp} />
          )
        );
      case EMenuItemKey.Settings:
        return <NavToolsItem key={key} menuItem={item} onClick={openSettings} />;
      case EMenuItemKey.Login:
        return <LoginMenuItem key={key} menuItem={item} />;
      default:
        return null;
    }
  }

  return (
    <NavMenu
      name={ENavName.BottomNav}
      label={$t('Tools')}
      className={styles.bottomNav}
      onClosedSubMenu={() => openDashboard()}
    >
      {items.map(renderItem)}
    </NavMenu>
  );
}
