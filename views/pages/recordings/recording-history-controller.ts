import { createContext } from 'react';
import { EGame } from 'services/highlighter/games';
import { EHighlighterView, EUploadPlatform } from 'services/highlighter/models';
import { getAddress } from 'services/hosts';
import { $t } from 'services/i18n';
import { ENotificationType } from 'services/notifications/records';
import type { RecordingEntry } from 'services/recording-mode';
import { EMenuItemKey } from 'services/side-nav/menu-data';
import { $i } from 'services/utils';
import { openExternal } from 'shell/client/external';
import { showInFileManager } from 'shell/client/files';
import { v4 as uuid } from 'uuid';
import { Services } from 'views/services';
import { initStore } from 'views/store';
import { isAnyDetectionRunning } from '../highlighter/streams/detection';

type RecordingAction = 'youtube' | 'highlighter' | 'edit' | 'remove';

export class RecordingHistoryController {
  readonly store = initStore({
    showQMIDModal: false,
    showEditModal: false,
    fileEdited: null as RecordingEntry | null,
  });

  get recordings() {
    return Services.RecordingModeService.views.sortedRecordings;
  }

  get hasYoutube() {
    return Services.UserService.views.linkedPlatforms.includes('youtube');
  }

  get hasQMID() {
    return Boolean(Services.UserService.views.auth?.qmid?.id);
  }

  get uploadInfo() {
    return Services.RecordingModeService.state.uploadInfo;
  }

  get aiDetectionInProgress() {
    return isAnyDetectionRunning();
  }

  get highlighterVersion() {
    return Services.HighlighterService.views.highlighterVersion;
  }

  /** The actions of a row. */
  get uploadOptions(): { value: RecordingAction; label: string; icon: string }[] {
    const isOffered = {
      youtube: this.hasYoutube,
      highlighter:
        Services.HighlighterService.aiHighlighterFeatureEnabled && this.highlighterVersion,
      edit: !Services.UserService.views.hasNoService,
      remove: true,
    };
    const options = [
      { value: 'youtube', label: $t('Upload'), icon: 'icon-youtube' },
      { value: 'highlighter', label: $t('Get highlights'), icon: 'icon-highlighter' },
      { value: 'edit', label: $t('Edit'), icon: 'icon-trim' },
      { value: 'remove', label: '', icon: 'icon-trash' },
    ] as const;
    return options.filter(({ value }) => isOffered[value]);
  }

  get editOptions() {
    return [
      {
        value: EUploadPlatform.CARVEL,
        label: 'Carvel',
        description: $t('Edit video professionally from your browser with Carvel'),
        picture: $i('images/products/carvel.png'),
      },
      {
        value: EUploadPlatform.VANDLE,
        label: 'Vandle',
        description: $t(
          'Turn your videos into mobile-friendly short-form TikToks, Reels, and Shorts with Vandle',
        ),
        picture: $i('images/products/vandle.png'),
      },
      {
        value: EUploadPlatform.BRISKO,
        label: 'Brisko',
        description: $t('Polish your videos with text-based and AI powered Brisko'),
        picture: $i('images/products/brisko.png'),
      },
    ];
  }

  postError(message: string) {
    const type = ENotificationType.WARNING;
    Services.NotificationsService.actions.push({ message, type, lifeTime: 5000 });
  }

  handleSelect(recording: RecordingEntry, platform: RecordingAction) {
    if (this.uploadInfo.uploading) this.postError($t('Upload already in progress'));
    else if (platform === 'highlighter') this.handOver(recording.filename);
    else if (platform === 'youtube') void this.uploadToYoutube(recording.filename);
    else if (platform === 'remove') this.removeEntry(recording.timestamp);
    else if (this.hasQMID) this.store.setState({ showEditModal: true, fileEdited: recording });
    else this.store.setState({ showQMIDModal: true });
  }

  formattedTimestamp(timestamp: string) {
    return Services.RecordingModeService.views.formattedTimestamp(timestamp);
  }

  /** Of a failure the service tells the user: this page may be gone by then. */
  async uploadToYoutube(filename: string) {
    const id = await Services.RecordingModeService.actions.return.uploadToYoutube(filename);
    if (id) openExternal(getAddress('youtubeWeb', `/watch?v=${id}`));
  }

  async uploadToStorage(filename: string, platform: EUploadPlatform) {
    const { RecordingModeService, SharedStorageService } = Services;
    const id = await RecordingModeService.actions.return.uploadToStorage(filename, platform);
    if (id) openExternal(SharedStorageService.views.getPlatformLink(platform, id));
  }

  removeEntry(timestamp: string) {
    Services.RecordingModeService.actions.removeRecordingEntry(timestamp);
  }

  showFile(filename: string) {
    showInFileManager(filename);
  }

  cancelUpload() {
    Services.RecordingModeService.actions.cancelUpload();
  }

  private handOver(recordingPath: string) {
    if (this.aiDetectionInProgress) return;
    Services.HighlighterService.actions.setTempRecordingInfo({
      recordingPath,
      streamInfo: { id: `rec_${uuid()}`, game: EGame.UNSET },
      source: 'recordings-tab',
    });
    const params = { view: EHighlighterView.STREAM };
    Services.NavigationService.actions.navigate('Highlighter', params, EMenuItemKey.Highlighter);
  }
}

export const RecordingHistoryCtx = createContext<RecordingHistoryController | null>(null);
