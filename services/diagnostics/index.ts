import { InitAfter, Inject, mutation } from 'services/core';
import type { UrlService } from 'services/hosts';
import type { PerformanceService, PerformanceState } from 'services/performance';
import { withoutSecrets } from 'services/secrets/hide-in-log';
import { EStreamingState } from 'services/streaming';
import { jfetch } from 'util/requests';
import { Accumulator } from './accumulator';
import {
  type DiagnosticsState,
  formatTargets,
  type StreamHistoryRecord,
  validatePlatforms,
} from './history';
import { ReportSections } from './report-sections';
import { askSystem } from './system';

export type { StreamHistoryRecord } from './history';

const keptStreams = 5;
/** A stream that a crash cuts off keeps figures of this age at most. */
const savePeriod = 60_000;
const day = 86_400_000;

const createAccumulators = () => ({
  skipped: new Accumulator(),
  lagged: new Accumulator(),
  dropped: new Accumulator(),
  fps: new Accumulator(),
  cpu: new Accumulator(),
});

/** The report that users send to the support, and the history of streams that it tells of. */
@InitAfter('StreamingService')
export class DiagnosticsService extends ReportSections {
  static override defaultState: DiagnosticsState = { streams: [] };

  @Inject() private performanceService!: PerformanceService;
  @Inject() private urlService!: UrlService;

  /** Only while a stream is tracked. */
  private accumulators: ReturnType<typeof createAccumulators> | undefined;
  private saveTimer: NodeJS.Timeout | undefined;

  override init() {
    super.init();
    this.streamingService.streamingStatusChange.subscribe(status => {
      // It is live again after each reconnection.
      if (status === EStreamingState.Live && !this.streaming) this.beginStream();
      if (status === EStreamingState.Offline && this.streaming) this.endStream();
    });
    this.performanceService.statisticsUpdated.subscribe(sample => this.accumulate(sample));
    // Filtered now: a later run may no longer know the key in it.
    this.streamingService.streamErrorCreated.subscribe(error =>
      this.UPDATE_STREAM({ error: withoutSecrets(error), ...this.formatStreamInfo() }),
    );
  }

  get hasRecentlyStreamed() {
    return this.state.streams.length > 0;
  }

  get isFrequentUser() {
    const { streams } = this.state;
    const isOld = ({ endTime = Date.now() }) => Date.now() - endTime >= 30 * day;
    return streams.length === keptStreams && streams.every(isOld);
  }

  /** The order of building is that of the problems, and not that of the text. */
  async generateReport(): Promise<string> {
    const [top, answers] = await Promise.all([this.generateTopSection(), askSystem()]);
    // Nothing waits from here on, so two reports never share a list.
    this.problems = [];
    this.hardwareService.refreshDevices();
    const user = this.generateUserSection();
    const system = this.generateSystemSection(answers);
    const configuration = this.generateConfigurationSection();
    const video = this.generateVideoSection();
    const output = this.generateOutputSection();
    const audio = this.generateAudioSection();
    const devices = this.generateDevicesSection();
    const scenes = this.generateScenesSection();
    const transitions = this.generateTransitionsSection();
    const streams = this.generateStreamsSection();
    const network = this.generateNetworkSection();
    const crashes = this.generateCrashesSection();
    const dualOutput = this.generateDualOutputSection();
    const problems = this.generateProblemsSection();
    const sections = [
      top,
      problems,
      user,
      system,
      configuration,
      streams,
      crashes,
      video,
      output,
      network,
      audio,
      devices,
      dualOutput,
      scenes,
      transitions,
    ];
    return withoutSecrets(sections.join(''));
  }

  async uploadReport(): Promise<{ report_code: string }> {
    const body = new FormData();
    body.append('content', await this.generateReport());
    const answer = await jfetch<{ report_code?: string } | null>(
      this.urlService.getQuillmarchPage('/api/v6/desktop/reports'),
      { method: 'POST', body },
      { forceJson: true },
    );
    if (!answer?.report_code) throw new Error('The server has given the report no code');
    return { ...answer, report_code: answer.report_code };
  }

  saveAccumulators() {
    if (!this.accumulators) return;
    const { skipped, lagged, dropped, fps, cpu } = this.accumulators;
    this.UPDATE_STREAM({
      pctSkipped: skipped.lastValue,
      pctLagged: lagged.lastValue,
      pctDropped: dropped.lastValue,
      avgFps: fps.average,
      avgCpu: cpu.average,
    });
  }

  formatTargets(targets: string[]) {
    return formatTargets(targets);
  }

  validatePlatforms(platforms?: string) {
    return validatePlatforms(platforms);
  }

  formatStreamInfo(): Pick<StreamHistoryRecord, 'platforms' | 'destinations' | 'type'> {
    const { views } = this.dualOutputService;
    const targets = views.getEnabledTargets();
    const platforms = [...targets.platforms.horizontal, ...targets.platforms.vertical];
    const destinations = [...targets.destinations.horizontal, ...targets.destinations.vertical];
    const singleCanvas =
      platforms.length + destinations.length > 1 ? 'Multistream' : 'Single Output';
    return {
      platforms: formatTargets(platforms),
      destinations: formatTargets(destinations.map(withoutSecrets)),
      type: views.dualOutputMode ? 'Dual Output' : singleCanvas,
    };
  }

  private get streaming() {
    return this.accumulators !== undefined;
  }

  private beginStream() {
    this.accumulators = createAccumulators();
    this.saveTimer = setInterval(() => this.saveAccumulators(), savePeriod).unref();
    this.ADD_STREAM({ startTime: Date.now(), ...this.formatStreamInfo() });
  }

  private endStream() {
    clearInterval(this.saveTimer);
    this.saveAccumulators();
    this.UPDATE_STREAM({ endTime: Date.now() });
    this.accumulators = undefined;
  }

  private accumulate(sample: PerformanceState) {
    // Two streams end one after the other, and the engine forgets the losses of the first at once.
    const isEnding = this.streamingService.state.streamingStatus === EStreamingState.Ending;
    if (!this.accumulators || isEnding) return;
    const { skipped, lagged, dropped, fps, cpu } = this.accumulators;
    skipped.sample(sample.percentageSkippedFrames);
    lagged.sample(sample.percentageLaggedFrames);
    dropped.sample(sample.percentageDroppedFrames);
    fps.sample(sample.frameRate);
    cpu.sample(sample.CPU);
  }

  @mutation({ sync: false })
  private ADD_STREAM(stream: StreamHistoryRecord) {
    this.state.streams = [stream, ...this.state.streams].slice(0, keptStreams);
  }

  @mutation({ sync: false })
  private UPDATE_STREAM(patch: StreamHistoryRecord) {
    this.state.streams[0] = { ...this.state.streams[0], ...patch };
  }
}
