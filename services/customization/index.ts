import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { NodeObs } from 'obs-api';
import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import { getStartRecord } from 'shell/client/ipc';
import { type ThemeId, themeIds } from 'util/theme-ids';
import { CustomizationState } from './customization-state';
import { SECTION_BACKGROUNDS, THEME_BACKGROUNDS } from './themes';

export { CustomizationState } from './customization-state';

type Preferences = {
  [K in keyof CustomizationState as CustomizationState[K] extends boolean | number | string | null
    ? K
    : never]: CustomizationState[K];
} & {
  pinnedStatistics: Partial<Record<'cpu' | 'fps' | 'droppedFrames' | 'bandwidth', boolean>>;
};

/** Accounts older than this keep the alert box editor that they know. */
const newAlertboxSince = new Date(2021, 9, 26).getTime();

/** The user's display preferences, which every window reads from its own copy of the database. */
export class CustomizationService extends Service {
  @Inject() private userService!: UserService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  settingsChanged = new Subject<Partial<Preferences>>();

  state = CustomizationState.inject();

  override init() {
    super.init();
    this.setLiveDockCollapsed(true);
    this.ensureCrashDumpFolder();
    this.setObsTheme();
    this.userService.userLoginFinished.subscribe(() => this.setInitialLegacyAlertboxState());
    if (Object.values(this.state.pinnedStatistics.toObject()).includes(true)) {
      this.usageStatisticsService.recordFeatureUsage('PinnedPerformanceStatistics');
    }
  }

  get currentTheme(): ThemeId {
    return this.state.theme;
  }

  get isDarkTheme() {
    return this.state.isDarkTheme;
  }

  get themeBackground() {
    return THEME_BACKGROUNDS[this.currentTheme];
  }

  get sectionBackground() {
    return SECTION_BACKGROUNDS[this.currentTheme];
  }

  get themeOptions(): { value: ThemeId; label: string }[] {
    return [
      { value: 'night-theme', label: $t('Night') },
      { value: 'day-theme', label: $t('Day') },
      { value: 'vantor-dark', label: $t('Obsidian Zenora') },
      { value: 'vantor-light', label: $t('Alabaster Zenora') },
    ];
  }

  /** Nested records are patched; keys that name no preference are left out. */
  setSettings(patch: Partial<Preferences>) {
    const { theme } = patch;
    if (theme !== undefined && !themeIds.includes(theme)) {
      throw new Error(`There is no theme "${theme}", only ${themeIds.join(', ')}`);
    }
    this.state.db.write(() => this.state.deepPatch(patch));
    if (patch.enableCrashDumps !== undefined) this.ensureCrashDumpFolder();
    this.settingsChanged.next(patch);
  }

  setTheme(theme: ThemeId) {
    this.setSettings({ theme });
    this.setObsTheme();
  }

  setObsTheme() {
    NodeObs.OBS_content_setDayTheme(!this.isDarkTheme);
  }

  setUpdateStreamInfoOnLive(updateStreamInfoOnLive: boolean) {
    this.setSettings({ updateStreamInfoOnLive });
  }

  setLivePreviewEnabled(livePreviewEnabled: boolean) {
    this.setSettings({ livePreviewEnabled });
  }

  setLeftDock(leftDock: boolean) {
    this.setSettings({ leftDock });
  }

  setLiveDockCollapsed(livedockCollapsed: boolean) {
    this.setSettings({ livedockCollapsed });
  }

  setHiddenViewerCount(hideViewerCount: boolean) {
    this.setSettings({ hideViewerCount });
  }

  setMediaBackupOptOut(mediaBackupOptOut: boolean) {
    this.setSettings({ mediaBackupOptOut });
  }

  togglePerformanceMode() {
    this.setSettings({ performanceMode: !this.state.performanceMode });
  }

  restoreDefaults() {
    this.state.reset();
  }

  /** Decided once, by the age of the first account that logs in. */
  setInitialLegacyAlertboxState() {
    if (!this.userService.views.isLoggedIn || typeof this.state.legacyAlertbox === 'boolean')
      return;
    const { createdAt } = this.userService.state;
    this.setSettings({ legacyAlertbox: !!createdAt && createdAt < newAlertboxSince });
  }

  /** The crash handler writes dumps only while the folder exists. */
  ensureCrashDumpFolder() {
    const folder = join(getStartRecord().paths.userData, 'CrashMemoryDump');
    const change = this.state.enableCrashDumps
      ? mkdir(folder, { recursive: true })
      : rm(folder, { recursive: true, force: true });
    change.catch(error => console.error(`Can't prepare ${folder}`, error));
  }
}
