import { join } from 'node:path';
import type { FontValue, Settings } from 'obs-api';
import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { FontLibraryService } from 'services/font-library';
import { $t } from 'services/i18n';
import type { MediaBackupService, MediaId } from 'services/media-backup';
import { backedUpSettings } from 'services/media-backup/backed-up-settings';
import type { UserService } from 'services/user';
import { getSharedResource } from 'services/utils/shared-resource';
import { getStartRecord } from 'shell/client/ipc';
import { isGone } from 'util/ask-disk';
import { PropertiesManager } from './properties-manager';

interface MediaBackup {
  /** What the source's file is known by on this computer. */
  localId?: string;
  /** Both are null until an upload has succeeded. */
  serverId?: MediaId | null;
  originalPath?: string | null;
}

/** For everything that has no manager of its own. It sees to the files that a source needs. */
export class DefaultManager extends PropertiesManager {
  @Inject() protected userService!: UserService;
  @Inject() private customizationService!: CustomizationService;
  @Inject() private mediaBackupService!: MediaBackupService;
  @Inject() private fontLibraryService!: FontLibraryService;

  /** Missing where nothing is backed up. */
  mediaBackupFileSetting?: string;
  /** The value of that setting as it was seen last. */
  currentMediaPath?: string;

  override init() {
    if (!this.settings.mediaBackup) this.applySettings({ mediaBackup: {} });
    this.currentMediaPath = this.mediaPath;
    this.inBackground('The media backup', this.initializeMediaBackup());
    this.inBackground('Fetching the font', this.downloadGoogleFont());
    this.setupAutomaticGameCapture();
  }

  override handleSettingsChange(_settings: Settings) {
    if (this.mediaPath === this.currentMediaPath) return;
    this.currentMediaPath = this.mediaPath;
    // Logged out too: the next login would bring the old file back.
    if (this.mediaBackup.serverId) this.forgetCopy();
    this.inBackground('The media backup', this.uploadNewMediaFile());
  }

  isMediaBackupSource(): boolean {
    return this.obsSource.id === 'ffmpeg_source';
  }

  /** A file that was uploaded is fetched where it is missing; any other is uploaded. */
  async initializeMediaBackup() {
    if (this.customizationService.state.mediaBackupOptOut) {
      return this.applySettings({ mediaBackup: {} });
    }
    const setting = backedUpSettings[this.obsSource.id];
    if (!setting || !this.userService.isLoggedIn) return;
    this.mediaBackupFileSetting = setting;
    const localId = this.ensureMediaBackupId();
    const { serverId, originalPath } = this.mediaBackup;
    if (!serverId || !originalPath) return this.uploadNewMediaFile();

    const before = this.mediaPath;
    const file = await this.mediaBackupService.syncFile(localId, serverId, originalPath);
    // Meanwhile the user may have chosen another one.
    if (!file || this.destroyed || this.mediaPath !== before) return;
    this.currentMediaPath = file.filePath;
    this.obsSource.update({ [setting]: file.filePath });
  }

  ensureMediaBackupId(): string {
    if (this.mediaBackup.localId) return this.mediaBackup.localId;
    const localId = this.mediaBackupService.getLocalFileId();
    this.applySettings({ mediaBackup: { ...this.mediaBackup, localId } });
    return localId;
  }

  async uploadNewMediaFile() {
    if (!this.mediaBackupFileSetting) return;
    const localId = this.ensureMediaBackupId();
    // Also when there is no file now: the next start would bring the old one back.
    this.forgetCopy();
    const originalPath = this.mediaPath;
    if (!originalPath) return;
    const file = await this.mediaBackupService.createNewFile(localId, originalPath);
    if (!file || this.destroyed || this.mediaPath !== originalPath) return;
    this.applySettings({
      mediaBackup: { localId: file.id, serverId: file.serverId, originalPath },
    });
  }

  /** A collection from another computer names a font file that isn't here. */
  async downloadGoogleFont() {
    if (!['text_gdiplus', 'text_ft2_source'].includes(this.obsSource.id)) return;
    const missing = this.obsSource.settings.custom_font;
    if (typeof missing !== 'string' || !missing || !(await isGone(missing))) return;
    const path = await this.fontLibraryService.downloadFont(missing.split(/[\\/]/).at(-1)!);
    const info = await this.fontLibraryService.readFontFile(path);
    if (this.destroyed || this.obsSource.settings.custom_font !== missing) return;

    const face = info?.family ?? 'Arial';
    const flags = (info?.bold ? 1 : 0) + (info?.italic ? 2 : 0);
    const font = { ...(this.obsSource.settings.font as FontValue), face, flags };
    this.obsSource.update({ custom_font: info ? path : null, font });
  }

  /** At each start again, since the texts follow the language. */
  setupAutomaticGameCapture() {
    if (!['game_capture', 'screen_capture'].includes(this.obsSource.id)) return;
    const placeholder = getSharedResource('capture-placeholder.png');
    this.obsSource.update({
      auto_capture_rules_path: join(getStartRecord().paths.userData, 'game_capture_list.json'),
      auto_placeholder_image: placeholder,
      auto_placeholder_message: $t('Looking for a game to capture'),
      window_placeholder_image: placeholder,
      window_placeholder_waiting_message: $t('Choose what to capture'),
      window_placeholder_closed_message: $t("This window isn't open"),
      screen_placeholder_message: $t("This screen isn't connected"),
      window_placeholder_missing_message: $t('Specified window is not a game'),
      capture_overlays: this.obsSource.settings.capture_overlays ?? true,
    });
  }

  private forgetCopy() {
    const { localId } = this.mediaBackup;
    this.applySettings({ mediaBackup: { localId, serverId: null, originalPath: null } });
  }

  private get mediaBackup(): MediaBackup {
    return this.settings.mediaBackup ?? {};
  }

  private get mediaPath(): string | undefined {
    const setting = backedUpSettings[this.obsSource.id];
    return setting && (this.obsSource.settings[setting] as string | undefined);
  }

  /** The source works without it, so the user isn't told of a failure. */
  private inBackground(name: string, work: Promise<void>) {
    work.catch(error => console.warn(`${name} of ${this.obsSource.name} failed:`, error));
  }
}
