import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { NodeObs } from 'obs-api';
import { Subject } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import { $t } from 'services/i18n';
import type { NavigationService } from 'services/navigation';
import type { PlatformAppsService } from 'services/platform-apps';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { getOS, OS } from 'services/utils/operating-system';
import type { WindowsService } from 'services/windows';
import { getStartRecord } from 'shell/client/ipc';
import { isDevelopment } from 'util/build-mode';
import { isDeepEqual } from 'util/deep-equal';
import type { ObsFormValue } from './form-fields';
import { type ObsFormSection, patchValues } from './form-sections';
import { inputValuesToObsValues, obsValuesToInputValues } from './settings-form';
import { type SettingsCategoryData, type SettingsState, SettingsViews } from './settings-views';

export type { ObsFormField, ObsFormFieldType, ObsFormOption, ObsFormValue } from './form-fields';
export * from './form-sections';
export { ESettingsCategoryType, type SettingsCategoryData } from './settings-views';

/** Values by category and row. */
export type SettingsPatch = Record<string, Record<string, ObsFormValue>>;

/** Rows for what the studio does in its own way, or not at all. */
const hiddenFields = [
  'SysTrayMinimizeToTray',
  'SysTrayEnabled',
  'SysTrayWhenStarted',
  'CenterSnapping',
  'HideProjectorCursor',
  'ProjectorAlwaysOnTop',
  'SaveProjectors',
];

/** The engine's settings as forms. The engine keeps them; the state is a copy for every window. */
export class SettingsService extends StatefulService<SettingsState> {
  static override initialState: SettingsState = {};

  @Inject() private navigationService!: NavigationService;
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private windowsService!: WindowsService;

  settingsUpdated = new Subject<SettingsPatch>();

  override get views() {
    return new SettingsViews(this.state);
  }

  override init() {
    this.loadSettingsIntoStore();
    if (existsSync(join(getStartRecord().paths.userData, 'HADisable'))) {
      this.usageStatisticsService.recordFeatureUsage('HardwareAccelDisabled');
    }
  }

  showSettings(category?: string) {
    if (category) this.navigationService.setSettingsNavigation(category);
    this.windowsService.showWindow({
      componentName: 'Settings',
      title: $t('Settings'),
      size: { width: 830, height: 800 },
    });
  }

  /** The pages of the settings window, in their order; some are the studio's own. */
  getCategories(): string[] {
    const { devMode, loadedApps } = this.platformAppsService.state;
    const [first, ...others] = NodeObs.OBS_settings_getListCategories().filter(
      name => name !== 'Virtual Webcam',
    );
    return [
      first,
      'Multistreaming',
      ...others,
      'Scene Collections',
      'Notifications',
      'Appearance',
      'Remote Control',
      'Virtual Webcam',
      ...(getOS() === OS.Windows ? ['Game Overlay'] : []),
      ...(this.advancedSettingEnabled() || devMode ? ['Developer', 'Experimental'] : []),
      ...(loadedApps.some(app => !app.unpacked) ? ['Installed Apps'] : []),
      'Get Support',
    ];
  }

  advancedSettingEnabled(): boolean {
    return isDevelopment() || getStartRecord().argv.includes('--adv-settings');
  }

  /** Asks the engine. The state can be older, while an output starts or ends. */
  fetchSettingsFromObs(category: string): SettingsCategoryData {
    const { data, type } = NodeObs.OBS_settings_getSettings(category);
    return {
      type,
      formData: data.map(({ nameSubCategory, parameters }) => ({
        nameSubCategory,
        parameters: obsValuesToInputValues(parameters, hiddenFields),
      })),
    };
  }

  loadSettingsIntoStore(categories = this.getCategories()) {
    const changed = categories
      .map(name => [name, this.fetchSettingsFromObs(name)] as const)
      .filter(([name, category]) => !isDeepEqual(category, this.state[name]));
    if (changed.length > 0) this.SET_SETTINGS(Object.fromEntries(changed));
  }

  /** Saves a whole category. What it shows can then be another form. */
  setSettings(category: string, sections: ObsFormSection[]) {
    this.save(category, sections);
    this.loadSettingsIntoStore();
  }

  setSettingValue(category: string, name: string, value: ObsFormValue) {
    this.patch(category, { [name]: value });
    this.loadSettingsIntoStore();
  }

  setSettingsPatch(patch: SettingsPatch) {
    for (const [category, values] of Object.entries(patch)) this.patch(category, values);
    this.loadSettingsIntoStore();
    this.settingsUpdated.next(patch);
  }

  isEnhancedBroadcasting(): boolean {
    return NodeObs.OBS_settings_isEnhancedBroadcasting();
  }

  setEnhancedBroadcasting(enabled: boolean) {
    NodeObs.OBS_settings_setEnhancedBroadcasting(enabled);
  }

  private patch(category: string, values: Record<string, ObsFormValue>) {
    this.save(category, patchValues(this.fetchSettingsFromObs(category).formData, values));
  }

  private save(category: string, sections: ObsFormSection[]) {
    NodeObs.OBS_settings_saveSettings(
      category,
      sections.map(({ nameSubCategory, parameters }) => ({
        nameSubCategory,
        parameters: inputValuesToObsValues(parameters),
      })),
    );
  }

  @mutation()
  private SET_SETTINGS(categories: SettingsState) {
    Object.assign(this.state, categories);
  }
}
