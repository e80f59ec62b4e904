import { $t } from 'services/i18n';
import { defaultTabId } from 'services/layout/tabs';
import { EAppPageSlot } from 'services/platform-apps';
import { EMenuItemKey, ENavName, menuTitles, type SideNavApp } from 'services/side-nav';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { CheckboxInput, ListInput, SwitchInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import styles from './Appearance.module.css';

const freeEntries = [
  EMenuItemKey.StudioMode,
  EMenuItemKey.LayoutEditor,
  EMenuItemKey.Themes,
  EMenuItemKey.Highlighter,
  EMenuItemKey.RecordingHistory,
];

function Entry({ entry, disabled }: { entry: EMenuItemKey; disabled: boolean }) {
  const { SideNavService } = Services;
  const isPinned = useStoreState(() => SideNavService.views.menuItemStatus[entry]);
  return (
    <SwitchInput
      layout="horizontal"
      label={menuTitles(entry)}
      value={isPinned}
      disabled={disabled}
      onChange={() => SideNavService.actions.toggleMenuItem(ENavName.TopNav, entry)}
    />
  );
}

/** The apps that have a page for the navigation. */
function listCandidates(): SideNavApp[] {
  const { PlatformAppsService, SideNavService } = Services;
  return PlatformAppsService.views.getAppsWithPage(EAppPageSlot.TopNav).map(({ id, manifest }) => ({
    id,
    name: manifest.name,
    icon: manifest.icon,
    isActive: SideNavService.views.apps.find(app => app?.id === id)?.isActive ?? false,
  }));
}

function AppSlots({ isCustomizable, isCompact }: Record<'isCustomizable' | 'isCompact', boolean>) {
  const { SideNavService } = Services;
  const { apps, candidates } = useStoreState(() => ({
    apps: SideNavService.views.apps,
    candidates: listCandidates(),
  }));
  const options = candidates.map(({ id, name }) => ({ label: name, value: id }));

  return apps.map((app, slot) => {
    const label = `${$t('App')} ${slot + 1}`;
    const isLocked = !isCustomizable || slot >= candidates.length;
    const choose = (id: string) => {
      const chosen = candidates.find(candidate => candidate.id === id);
      if (chosen) SideNavService.actions.replaceApp(chosen, slot);
    };
    return (
      <div key={label} className={styles.appSlot}>
        <SwitchInput
          layout="horizontal"
          label={label}
          value={!!app?.isActive}
          disabled={isLocked || isCompact}
          onChange={() => app && SideNavService.actions.toggleApp(app.id)}
        />
        <div className={styles.appChoice}>
          <ListInput
            nowrap
            aria-label={label}
            placeholder=""
            options={options}
            value={options.find(({ value }) => value === app?.id)?.value ?? app?.name}
            disabled={isLocked}
            onChange={choose}
          />
        </div>
      </div>
    );
  });
}

/** What the side navigation offers. The entry that leads to the current editor can't be taken away. */
export function NavigationSettings() {
  const { LayoutService, SideNavService, UserService } = Services;
  const { hasService, isCustomizable, isCompact, ...editor } = useStoreState(() => ({
    hasService: !UserService.views.hasNoService,
    isCustomizable: SideNavService.views.isCustomizable,
    isCompact: SideNavService.views.compactView,
    hasCustomEditor: SideNavService.views.showCustomEditor,
    isOnDefaultTab: LayoutService.state.currentTab === defaultTabId,
  }));
  const { hasCustomEditor, isOnDefaultTab } = editor;
  const isLocked = !isCustomizable || isCompact;

  return (
    <ObsSettingsSection title={$t('Custom Navigation Bar')}>
      <CheckboxInput
        className={styles.customNavigation}
        label={$t(
          'Enable custom navigation bar to pin your favorite features for quick access.\nDisable to swap to compact view.',
        )}
        value={!isCompact}
        disabled={!isCustomizable}
        onChange={isOn => SideNavService.actions.setCompactView(!isOn)}
      />
      <div className={styles.columns}>
        <div>
          <Entry entry={EMenuItemKey.Editor} disabled={isLocked || isOnDefaultTab} />
          <SwitchInput
            layout="horizontal"
            label={$t('Custom Editor')}
            value={isCustomizable && hasCustomEditor}
            disabled={isLocked || (!isOnDefaultTab && hasCustomEditor)}
            onChange={() => SideNavService.actions.toggleSidebarSubmenu()}
          />
          {freeEntries
            .filter(entry => hasService || entry !== EMenuItemKey.Themes)
            .map(entry => (
              <Entry key={entry} entry={entry} disabled={isLocked} />
            ))}
        </div>
        {hasService && (
          <div>
            <Entry entry={EMenuItemKey.AppStore} disabled={isLocked} />
            <AppSlots {...{ isCustomizable, isCompact }} />
          </div>
        )}
      </div>
    </ObsSettingsSection>
  );
}
