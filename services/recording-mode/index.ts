import type { JsonrpcService } from 'services/api/jsonrpc';
import { RunInLoadingMode } from 'services/app/run-in-loading-mode';
import { InitAfter, Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import { $t, type I18nService } from 'services/i18n';
import type { NavigationService } from 'services/navigation';
import type { NotificationsService } from 'services/notifications';
import { ENotificationType } from 'services/notifications/records';
import type { YoutubeService } from 'services/platforms/youtube';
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

export interface UploadInfo {
  uploading?: boolean;
  uploadedBytes?: number;
  totalBytes?: number;
  error?: string;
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
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private youtubeService!: YoutubeService;

  private setup = new FirstTimeSetup();
  private cancelRunningUpload?: () => void;

  override get views() {
    return new RecordingModeViews(this.state);
  }

  override init() {
    super.init();
    this.pruneRecordingEntries();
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

  @RunInLoadingMode()
  async addRecordingWebcam() {
    await this.setup.addWebcam();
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
      action: this.jsonrpcService.createRequest(this.serviceName, 'showRecordingHistory'),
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
    const record = (event: object) =>
      this.usageStatisticsService.recordAnalyticsEvent('RecordingHistory', event);
    this.SET_UPLOAD_INFO({ uploading: true });
    try {
      const { cancel, complete } = this.youtubeService.uploader.uploadVideo(
        filename,
        { title: filename, description: '', privacyStatus: 'private' },
        progress => this.SET_UPLOAD_INFO(progress),
      );
      this.cancelRunningUpload = cancel;
      const { id } = await complete;
      record({ type: 'UploadYouTubeSuccess', privacy: 'private' });
      return id;
    } catch (failure) {
      logFeatureError(
        'recording-history',
        `A recording was not uploaded to YouTube: ${describeFailure(failure)}`,
      );
      record({ type: 'UploadYouTubeError' });
      return undefined;
    } finally {
      this.cancelRunningUpload = undefined;
      this.CLEAR_UPLOAD_INFO();
    }
  }

  cancelUpload() {
    this.cancelRunningUpload?.();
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
