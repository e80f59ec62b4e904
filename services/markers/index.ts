import { Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import { storage } from 'services/core/storage';
import { $t } from 'services/i18n';
import type { NotificationsService } from 'services/notifications';
import { ENotificationType } from 'services/notifications/records';
import type { StreamingService } from 'services/streaming';
import { formatDuration } from 'services/streaming/durations';
import { ERecordingState } from 'services/streaming/records';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { replaceFile } from 'util/replace-file';
import { within } from 'util/time';
import {
  formatMarkers,
  getMarkersPath,
  type Marker,
  readBookmarks,
  tableHeader,
} from './markers-file';

/** By the name of the hotkey's action. */
type MarkerLabels = Record<string, string>;

/** Those that have no file yet. They are stored: a run that is cut off leaves its recording to the next. */
interface WaitingMarkers {
  /** With times from the start of the recording. */
  markers: Marker[];
  /** Where in the recording the next file to be finished begins. */
  fileStart: number;
}

/** The lists of later recordings wait for it. */
const writtenWithinMs = 60_000;

const waitingKey = 'WaitingMarkers';
const nothingWaits: WaitingMarkers = { markers: [], fileStart: 0 };

class MarkersServiceViews extends ViewHandler<MarkerLabels> {
  getLabel(id: string): string | undefined {
    return this.state[id];
  }
}

/** Marks moments of a recording, and lists them beside the file that holds them. */
export class MarkersService extends PersistentStatefulService<MarkerLabels> {
  static override defaultState: MarkerLabels = {
    MARKER_1: 'Marker 1',
    MARKER_2: 'Marker 2',
    MARKER_3: 'Marker 3',
    MARKER_4: 'Marker 4',
  };

  @Inject() private notificationsService!: NotificationsService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  private waiting = nothingWaits;
  private writing: Promise<void> = Promise.resolve();

  override get views() {
    return new MarkersServiceViews(this.state);
  }

  override init() {
    super.init();
    this.waiting = { ...nothingWaits, ...storage.getRecord(waitingKey) };
    this.streamingService.recordingStatusChange.subscribe(status => {
      if (status === ERecordingState.Recording) this.keepWaiting(nothingWaits);
    });
  }

  get hasMarkers() {
    return this.waiting.markers.length > 0;
  }

  get tableHeader() {
    return tableHeader;
  }

  get tableContents() {
    return formatMarkers(this.waiting.markers);
  }

  /** Only while the recording runs. It replaces a marker of the same second. */
  addMarker(id: string) {
    if (this.streamingService.state.recordingStatus !== ERecordingState.Recording) return;
    const label = this.views.getLabel(id) ?? '';
    const time = this.streamingService.getTimeInState('recording');
    const timestamp = formatDuration(time);
    const others = this.waiting.markers.filter(marker => formatDuration(marker.time) !== timestamp);
    const markers = [...others, { time, label }].sort((a, b) => a.time - b.time);
    this.keepWaiting({ ...this.waiting, markers });
    this.notificationsService.push({
      type: ENotificationType.SUCCESS,
      message: $t('Marker %{label} added at %{timestamp}', { label, timestamp }),
      lifeTime: 1000,
    });
    this.usageStatisticsService.recordFeatureUsage('Markers');
  }

  setMarkerName(marker: string, value: string) {
    this.SET_MARKER_NAME(marker, value);
  }

  /** For each finished file of a recording, in their order. `duration` is how long it plays, in ms. */
  exportCsv(filename: string, duration = Number.POSITIVE_INFINITY): Promise<void> {
    const markers = this.takeMarkersOfFile(duration);
    if (markers.length > 0) {
      this.writing = this.writing.then(() => this.write(getMarkersPath(filename), markers));
    }
    return this.writing;
  }

  /** Settles once every list is on disk. */
  flush() {
    return this.writing;
  }

  parseCSV(filepath: string) {
    return readBookmarks(filepath);
  }

  private takeMarkersOfFile(duration: number): Marker[] {
    const { markers, fileStart: start } = this.waiting;
    const fileStart = start + duration;
    // The last file takes all that are left: a crash can cut off its last moments.
    const end = this.streamingService.isRecording ? fileStart : Number.POSITIVE_INFINITY;
    const taken = markers.filter(({ time }) => time < end);
    this.keepWaiting({ markers: markers.slice(taken.length), fileStart });
    return taken.map(({ time, label }) => ({ time: Math.min(time - start, duration), label }));
  }

  private keepWaiting(waiting: WaitingMarkers) {
    this.waiting = waiting;
    storage.setItem(waitingKey, JSON.stringify(waiting));
  }

  private async write(path: string, markers: Marker[]) {
    try {
      const text = tableHeader + formatMarkers(markers);
      await within(writtenWithinMs, replaceFile(path, text));
    } catch (error) {
      console.error('The markers could not be saved:', error, markers);
      this.notificationsService.push({
        type: ENotificationType.WARNING,
        message: $t('The markers could not be saved to %{path}', { path }),
        lifeTime: -1,
      });
    }
  }

  @mutation()
  private SET_MARKER_NAME(marker: string, value: string) {
    this.state[marker] = value;
  }
}
