import cx from 'classnames';
import { EDismissable } from 'services/dismissables';
import { $t } from 'services/i18n';
import { ESideNavKey } from 'services/side-nav';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { HelpTip } from 'views/shared/HelpTip';
import { FeaturesNav } from './FeaturesNav';
import { NavTools } from './NavTools';
import styles from './SideNav.module.css';

/** The closed menu shows only a parent, the open one also its first entry. */
const counterparts = new Map<string, string>([
  [ESideNavKey.Themes, ESideNavKey.Scene],
  [ESideNavKey.Scene, ESideNavKey.Themes],
  [ESideNavKey.AppStore, ESideNavKey.AppsStoreHome],
  [ESideNavKey.AppsStoreHome, ESideNavKey.AppStore],
]);

function toggle() {
  const { actions, views } = Services.SideNavService;
  const counterpart = counterparts.get(views.currentMenuItem);
  if (counterpart) actions.setCurrentMenuItem(counterpart);
  actions.toggleMenuStatus();
}

/**
 * The column at the left of the main window: a strip of icons, or open with their titles. It takes
 * no clicks and keys while it is locked.
 */
export default function SideNav({ locked = false }: { locked?: boolean }) {
  const { isOpen, hasLogin } = useStoreState(() => ({
    isOpen: Services.SideNavService.views.isOpen,
    hasLogin: !Services.UserService.views.hasNoService,
  }));
  const { leftDock } = useRealmObject(Services.CustomizationService.state);
  return (
    <nav inert={locked} className={cx(styles.sideNav, isOpen ? styles.open : styles.closed)}>
      <div className={styles.sider}>
        <FeaturesNav />
        <NavTools />
      </div>
      <button
        type="button"
        aria-label={$t('Show titles in the navigation')}
        aria-expanded={isOpen}
        className={cx(styles.toggle, { [styles.leftDock]: leftDock })}
        onClick={toggle}
      >
        <i className="icon-back" aria-hidden />
      </button>
      {hasLogin && (
        <HelpTip
          dismissableKey={EDismissable.LoginPrompt}
          title={$t('Login')}
          arrowPosition="bottom"
          // Flat, so that it stays below the tip on the scene collections.
          position={{ left: isOpen ? 210 : 60, bottom: 48, width: 360 }}
        >
          {$t(
            'Gain access to additional features by logging in with your preferred streaming platform.',
          )}
        </HelpTip>
      )}
    </nav>
  );
}
