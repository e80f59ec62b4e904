import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import { describeFailure, warnOfFailure } from 'util/requests';
import { HighlighterPart } from '../service-part';

/** The version of a detector that the user has asked for, and that its first use downloads. */
const notDownloaded = '0.0.0';

export const describeMissingDetector = () =>
  $t('The AI Highlighter could not be downloaded. Check your connection, or try again later.');

/** Whether the user has the detector, and which version, as the state tells it. */
export class DetectorInstallation extends HighlighterPart {
  @Inject() private messageBoxesService!: MessageBoxesService;

  private running?: Promise<void>;

  private get updater() {
    return this.highlighter.aiHighlighterUpdater;
  }

  async install(downloadNow: boolean, location: string, game?: string) {
    this.recordAi('Installation', { location, game });
    this.highlighter.setAiHighlighter(true);
    if (!downloadNow) return this.markInstalled();
    await this.check({ again: true });
    void this.download();
  }

  async uninstall() {
    this.recordAi('Uninstallation');
    this.markUninstalled();
    await this.updater?.uninstall();
  }

  /** A server that doesn't answer has nothing new. */
  async check(options?: { again: boolean }) {
    try {
      return (await this.updater?.isNewVersionAvailable(options)) ?? false;
    } catch (failure) {
      warnOfFailure('The check for a new AI Highlighter has failed', failure);
      return false;
    }
  }

  /** Joins one that runs, and never fails. */
  update() {
    this.running ??= this.runUpdate().finally(() => {
      this.running = undefined;
    });
    return this.running;
  }

  /** Brings the detector up to date if it can. False when there is none afterwards. */
  async prepare(streamId: string) {
    if (!this.running && (await this.check({ again: !this.updater?.isInstalled }))) {
      this.recordAi('DetectionFlowHighlighterUpdateStart', { timeStamp: Date.now(), streamId });
      await this.update();
      this.recordAi('DetectionFlowHighlighterUpdateFinished', { timeStamp: Date.now(), streamId });
    }
    await this.running;
    return Boolean(this.updater?.isInstalled);
  }

  private async download() {
    if (this.updater?.version) await this.update();
    // The user has changed their mind meanwhile.
    if (!this.views.useAiHighlighter) return;
    if (this.updater?.isInstalled) return this.markInstalled();
    this.markUninstalled();
    const message = describeMissingDetector();
    await this.messageBoxesService.show({ type: 'error', title: $t('AI Highlighter'), message });
  }

  private async runUpdate() {
    const { highlighter, updater } = this;
    if (!updater) return;
    const former = this.views.highlighterVersion;
    const newVersion = updater.version;
    highlighter.SET_UPDATER_PROGRESS(0);
    highlighter.SET_UPDATER_STATE(true);
    highlighter.SET_HIGHLIGHTER_VERSION(newVersion ?? former);
    try {
      await updater.update(progress => highlighter.updateProgress(progress));
    } catch (failure) {
      console.error('Error updating AI Highlighter:', describeFailure(failure));
      this.usage.recordAnalyticsEvent('Highlighter', { type: 'UpdateError', newVersion });
      if (this.views.highlighterVersion) highlighter.SET_HIGHLIGHTER_VERSION(former);
    } finally {
      highlighter.SET_UPDATER_STATE(false);
    }
  }

  private markInstalled() {
    if (!this.views.highlighterVersion) this.highlighter.SET_HIGHLIGHTER_VERSION(notDownloaded);
  }

  private markUninstalled() {
    this.highlighter.setAiHighlighter(false);
    this.highlighter.SET_HIGHLIGHTER_VERSION('');
  }
}
