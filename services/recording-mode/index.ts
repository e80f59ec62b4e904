import type { JsonrpcService } from 'services/api/jsonrpc';
import { RunInLoadingMode } from 'services/app/run-in-loading-mode';
import { InitAfter, Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import { $t, type I18nService } from 'services/i18n';
import type { SharedStorageService } from 'services/integrations/shared-storage';
import type { NavigationService } from 'services/navigation';
import type { NotificationsService } from 'services/notifications';
import { ENotificationType } from 'services/notifications/records';
import type { YoutubeService } from 'services/platforms/youtube';
import type { SignalsService } from 'services/signals-manager';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { logFeatureError } from 'shell/client/error-reports';
import { describeFailure } from 'util/requests';
import { formatTimeSince } from 'util/time';
import { FirstTimeSetup } from './first-time-setup';
import { formatTimestamp } from './timestamps';

export interface RecordingEntry {
  timestamp: string;
  /** The whole path. */
  filename: string;
}

interface UploadInfo {
  uploading?: boolean;
  uploadedBytes?: number;
  totalBytes?: number;
  isWaiting?: boolean;
  error?: string;
}

interface Upload {
  cancel(): void;
  complete: Promise<{ id?: string } | undefined>;
}

interface RecordingModeState {
  /** The user only records: what is for streaming is hidden. */
  enabled: boolean;
  /** By timestamp. */
  recordingHistory: Record<string, RecordingEntry>;
  uploadInfo: UploadInfo;
}

/** A history of so many entries forgets the old ones. */
const longHistory = 30;
const oldAge = 30 * 86_400_000;

const completionTexts = {
  horizontal: () => $t('horizontalRecordingMessage'),
  vertical: () => $t('verticalRecordingMessage'),
};

class RecordingModeViews extends ViewHandler<RecordingModeState> {
  @Inject() private i18nService!: I18nService;

  get isRecordingModeEnabled() {
    return this.state.enabled;
  }

  /** Newest first. */
  get sortedRecordings() {
    return Object.values(this.state.recordingHistory).sort(
      (a, b) => Date.parse(b.timestamp) - Date.parse(a.timestamp),
    );
  }

  formattedTimestamp(timestamp: string) {
    return formatTimeSince(Date.parse(timestamp), this.i18nService.state.locale);
  }
}

/** The mode of users who only record, and the history of all recordings. */
@InitAfter('StreamingService')
export class RecordingModeService extends PersistentStatefulService<RecordingModeState> {
  static override defaultState: RecordingModeState = {
    enabled: false,
    recordingHistory: {},
    uploadInfo: { uploading: false },
  };

  static override filter(state: object) {
    return { ...state, uploadInfo: {} };
  }

  @Inject() private jsonrpcService!: JsonrpcService;
  @Inject() private navigationService!: NavigationService;
  @Inject() private notificationsService!: NotificationsService;
  @Inject() private sharedStorageService!: SharedStorageService;
  @Inject() private signalsService!: SignalsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private youtubeService!: YoutubeService;

  private setup = new FirstTimeSetup();
  private runningUpload?: AbortController;

  override get views() {
    return new RecordingModeViews(this.state);
  }

  override init() {
    super.init();
    this.pruneRecordingEntries();
    this.signalsService.addCallback(({ signal }) => {
      if (signal === 'disk_nearly_full') this.warnOfFullDisk();
    });
  }

  setRecordingMode(enabled: boolean) {
    this.SET_RECORDING_MODE(enabled);
  }

  setUpRecordingFirstTimeSetup() {
    this.setRecordingLayout();
    this.addRecordingCapture();
    this.setRecordingEncoder();
  }

  setRecordingLayout() {
    this.setup.setLayout();
  }

  addRecordingCapture() {
    this.setup.addCapture();
  }

  setRecordingEncoder() {
    this.setup.setEncoder();
  }

  /** One that the scene has already stays as it is. */
  async addRecordingWebcam() {
    if (this.setup.webcam.length === 0) await this.addFirstWebcam();
  }

  addRecordingEntry(filename: string, display?: CanvasDisplay) {
    let time = Date.now();
    // The parts of a recording can end within one second.
    while (formatTimestamp(time) in this.state.recordingHistory) time += 1000;
    this.ADD_RECORDING_ENTRY(formatTimestamp(time), filename);
    this.notificationsService.push({
      type: ENotificationType.SUCCESS,
      message: display
        ? completionTexts[display]()
        : $t('A new Recording has been completed. Click for more info'),
      action: this.jsonrpcService.createRequest('RecordingModeService', 'showRecordingHistory'),
    });
  }

  removeRecordingEntry(timestamp: string) {
    this.REMOVE_RECORDING_ENTRY(timestamp);
  }

  pruneRecordingEntries() {
    const entries = Object.entries(this.state.recordingHistory);
    if (entries.length < longHistory) return;
    const recent = entries.filter(([timestamp]) => Date.parse(timestamp) > Date.now() - oldAge);
    this.SET_RECORDING_ENTRIES(Object.fromEntries(recent));
  }

  showRecordingHistory() {
    this.navigationService.navigate('RecordingHistory');
  }

  /** As a private video. Gives its id; nothing when the upload has failed or was cancelled. */
  async uploadToYoutube(filename: string): Promise<string | undefined> {
    const id = await this.uploadRecording('YouTube', () =>
      this.youtubeService.uploader.uploadVideo(
        filename,
        { title: filename, description: '', privacyStatus: 'private' },
        progress => this.SET_UPLOAD_INFO(progress),
      ),
    );
    this.recordEvent(
      id ? { type: 'UploadYouTubeSuccess', privacy: 'private' } : { type: 'UploadYouTubeError' },
    );
    return id;
  }

  /** For that editing product. Gives the id of the share; nothing when the upload has failed or was cancelled. */
  async uploadToStorage(filename: string, platform: string): Promise<string | undefined> {
    let fileSize: number | undefined;
    const record = (type: string) => this.recordEvent({ type, fileSize, platform });
    const id = await this.uploadRecording('the storage', async () => {
      const { cancel, complete, size } = await this.sharedStorageService.uploadFile(
        filename,
        progress => this.SET_UPLOAD_INFO(progress),
        error => this.SET_UPLOAD_INFO({ error: String(error) }),
        platform,
      );
      fileSize = size;
      record('UploadStorageBegin');
      return {
        complete,
        cancel() {
          record('UploadStorageCancel');
          void cancel();
        },
      };
    });
    record(id ? 'UploadStorageSuccess' : 'UploadStorageError');
    return id;
  }

  cancelUpload() {
    this.runningUpload?.abort();
  }

  @RunInLoadingMode()
  private async addFirstWebcam() {
    await this.setup.addWebcam();
  }

  private async uploadRecording(target: string, start: () => Upload | Promise<Upload>) {
    if (this.runningUpload) {
      this.warn($t('Upload already in progress'));
      return undefined;
    }
    this.runningUpload = new AbortController();
    const { signal } = this.runningUpload;
    this.SET_UPLOAD_INFO({ uploading: true });
    try {
      const { cancel, complete } = await start();
      if (signal.aborted) cancel();
      else signal.addEventListener('abort', () => cancel());
      return (await complete)?.id;
    } catch (failure) {
      logFeatureError(
        'recording-history',
        `A recording was not uploaded to ${target}: ${describeFailure(failure)}`,
      );
      // Said from here: the page may have been left, and `error` is gone before a window sees it.
      const { error } = this.state.uploadInfo;
      const isReadable = error && !/TypeError|\[object /.test(error);
      if (!signal.aborted)
        this.warn(isReadable ? error : $t('The recording could not be uploaded'));
      return undefined;
    } finally {
      this.runningUpload = undefined;
      this.CLEAR_UPLOAD_INFO();
    }
  }

  private warnOfFullDisk() {
    this.notificationsService.push({
      type: ENotificationType.WARNING,
      message: $t('The disk has room for less than half an hour of this recording'),
      lifeTime: -1,
    });
  }

  private warn(message: string) {
    this.notificationsService.push({ type: ENotificationType.WARNING, message, lifeTime: 5000 });
  }

  private recordEvent(event: object) {
    this.usageStatisticsService.recordAnalyticsEvent('RecordingHistory', event);
  }

  @mutation()
  private SET_RECORDING_MODE(enabled: boolean) {
    this.state.enabled = enabled;
  }

  @mutation()
  private ADD_RECORDING_ENTRY(timestamp: string, filename: string) {
    this.state.recordingHistory[timestamp] = { timestamp, filename };
  }

  @mutation()
  private REMOVE_RECORDING_ENTRY(timestamp: string) {
    delete this.state.recordingHistory[timestamp];
  }

  @mutation()
  private SET_RECORDING_ENTRIES(entries: RecordingModeState['recordingHistory']) {
    this.state.recordingHistory = entries;
  }

  @mutation()
  SET_UPLOAD_INFO(patch: UploadInfo) {
    Object.assign(this.state.uploadInfo, patch);
  }

  @mutation()
  CLEAR_UPLOAD_INFO() {
    this.state.uploadInfo = { uploading: false };
  }
}
