import type { AppService } from 'services/app';
import type { CacheUploaderService } from 'services/cache-uploader';
import { Inject, PersistentStatefulService } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { HardwareService } from 'services/hardware';
import { EDeviceType, type HardwareDevice } from 'services/hardware/hardware';
import type { RecordingModeService } from 'services/recording-mode';
import type { ScenesService } from 'services/scenes';
import type { SettingsService } from 'services/settings';
import { globalAudioChannels } from 'services/settings/audio-devices';
import type { OutputSettingsService } from 'services/settings/output';
import type { SourcesService } from 'services/sources';
import type { StreamingService } from 'services/streaming';
import type { TransitionsService } from 'services/transitions';
import type { UserService } from 'services/user';
import type { PlatformAuth } from 'services/user/records';
import { getBuildId } from 'services/utils/build-id';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { VideoEncodingOptimizationService } from 'services/video-encoding-optimizations';
import type { VideoSettingsService } from 'services/video-settings';
import type { WindowsService } from 'services/windows';
import { getEnvironment } from 'util/build-mode';
import { describeCanvas, findCanvasProblems } from './canvas';
import { describeCrashes } from './crash-logs';
import {
  type DiagnosticsState,
  describeStream,
  formatTargets,
  wasRefusedByTikTok,
} from './history';
import { describeAdvancedOutput, describeSimpleOutput, findOutputProblems } from './output';
import { Fields, formatDate, Section } from './section';
import { SourceRecords } from './source-records';
import { describeSystem, type SystemAnswers } from './system';

const describeAccount = (account?: PlatformAuth) => ({
  Username: account?.username,
  Platform: account?.type,
});

const describeDevices = (devices: HardwareDevice[]) =>
  devices.map(({ description, id }) => ({ Name: description, Id: id }));

/** The sections of the diagnostic report. Building one logs the problems that it finds. */
export abstract class ReportSections extends PersistentStatefulService<DiagnosticsState> {
  @Inject() private appService!: AppService;
  @Inject() private cacheUploaderService!: CacheUploaderService;
  @Inject() protected dualOutputService!: DualOutputService;
  @Inject() protected hardwareService!: HardwareService;
  @Inject() private outputSettingsService!: OutputSettingsService;
  @Inject() private recordingModeService!: RecordingModeService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() protected streamingService!: StreamingService;
  @Inject() private transitionsService!: TransitionsService;
  @Inject() private userService!: UserService;
  @Inject() private videoEncodingOptimizationService!: VideoEncodingOptimizationService;
  @Inject() private videoSettingsService!: VideoSettingsService;
  @Inject() private windowsService!: WindowsService;

  /** Those that the latest report has found. Worker only. */
  problems: string[] = [];

  private readonly sources = new SourceRecords(problem => this.logProblem(problem));

  get cacheDir() {
    return this.appService.appDataDirectory;
  }

  logProblem(problem: string) {
    this.problems.push(problem);
  }

  /** Uploads the archive of logs and settings, which it names. */
  async generateTopSection() {
    const cacheName = await this.cacheUploaderService.uploadCache();
    return new Section('Quillmarch Rirevur Diagnostic Report', {
      Version: getEnvironment().TARVO_VERSION,
      Bundle: getBuildId(),
      Date: formatDate(Date.now()),
      Cache: cacheName,
    });
  }

  generateProblemsSection() {
    const { problems } = this;
    return new Section('Potential Issues', problems.length > 0 ? problems : 'No issues detected');
  }

  generateUserSection() {
    const { isLoggedIn, state, views } = this.userService;
    if (!isLoggedIn) return new Section('User', 'User is not logged in');
    return new Section('User', {
      'User Id': state.userId,
      'Logged-In Platform': describeAccount(views.platform),
      'Connected Platforms': Object.values(views.platforms ?? {}).map(describeAccount),
    });
  }

  generateSystemSection(answers: SystemAnswers = { graphics: {} }) {
    if (answers.isAdmin === false) this.logProblems('Not running as admin');
    return new Section('System', describeSystem(answers, this.windowsService.getDisplays()));
  }

  generateConfigurationSection() {
    return new Section('Configuration', {
      'Recording Mode': this.recordingModeService.state.enabled,
    });
  }

  generateStreamsSection() {
    const { streams } = this.state;
    const advice =
      'TikTok user might be blocked from streaming. Refer them to TikTok producer page or support to confirm live access status';
    this.logProblems(...streams.filter(wasRefusedByTikTok).map(() => advice));
    return new Section('Streams', streams.map(describeStream));
  }

  generateCrashesSection() {
    return new Section('Crashes', describeCrashes(this.cacheDir));
  }

  generateVideoSection() {
    const examine = (display: CanvasDisplay) => {
      this.logProblems(...findCanvasProblems(this.videoSettingsService, display));
      return describeCanvas(this.videoSettingsService, display);
    };
    const horizontal = examine('horizontal');
    const { dualOutputMode } = this.dualOutputService.views;
    return new Section('Video', {
      'Single Output': horizontal,
      'Dual Output Horizontal': horizontal,
      'Dual Output Vertical': dualOutputMode ? examine('vertical') : 'None',
    });
  }

  generateOutputSection() {
    const settings = this.outputSettingsService.getSettings();
    const { views } = this.settingsService;
    const { useOptimizedProfile } = this.videoEncodingOptimizationService.state;
    this.logProblems(...findOutputProblems(settings));
    return new Section(
      'Output',
      settings.mode === 'Simple'
        ? describeSimpleOutput(settings, views)
        : describeAdvancedOutput(settings, views, useOptimizedProfile),
    );
  }

  generateNetworkSection() {
    const { settingsService } = this;
    const rows = settingsService.views.values.Advanced;
    const sections = settingsService.state.Advanced?.formData ?? [];
    const choices = settingsService.findSetting(sections, 'Network', 'BindIP')?.options ?? [];
    return new Section('Network', {
      'Bind to IP': rows.BindIP,
      'Bind to IP Options': choices.map(({ description }) => description),
      'Dynamic Bitrate': rows.DynamicBitrate,
      'New Networking Code': rows.NewSocketLoopEnable,
      'Low Latency Mode': rows.LowLatencyEnable,
    });
  }

  generateAudioSection() {
    const { Audio, Advanced } = this.settingsService.views.values;
    const describeChannel = (channel: number) => {
      const source = this.sourcesService.views.getSourceByChannel(channel);
      if (!source) return 'Disabled';
      return { Id: source.getSettings().device_id, ...this.sources.generateSourceData(source) };
    };
    return new Section('Audio', {
      'Sample Rate': Audio.SampleRate,
      Channels: Audio.ChannelSetup,
      'Global Sources': Object.fromEntries(
        globalAudioChannels.map(({ name, channel }) => [name, describeChannel(channel)]),
      ),
      'Monitoring Device': Advanced.MonitoringDeviceName,
    });
  }

  generateDevicesSection() {
    const { devices, dshowDevices } = this.hardwareService;
    const list = (kind: EDeviceType) =>
      describeDevices(devices.filter(({ type }) => type === kind));
    return new Section('Available Devices', {
      Audio: { Output: list(EDeviceType.audioOutput), Input: list(EDeviceType.audioInput) },
      'Video Capture': describeDevices(dshowDevices),
    });
  }

  generateDualOutputSection() {
    const { views } = this.dualOutputService;
    const { platforms, destinations } = views.getEnabledTargets('name');
    const usesMultistream = (display: CanvasDisplay) =>
      platforms[display].length + destinations[display].length > 1 ? 'Yes' : 'No';
    return new Section('Dual Output', {
      'Dual Output Active': views.dualOutputMode,
      'Dual Output Scene Collection Active': views.hasNodeMap(),
      Sources: {
        'Number Horizontal Sources': views.horizontalNodeIds?.length,
        'Number Vertical Sources': views.verticalNodeIds?.length,
      },
      Targets: {
        'Horizontal Platforms': formatTargets(platforms.horizontal),
        'Vertical Platforms': formatTargets(platforms.vertical),
        'Horizontal Custom Destinations': formatTargets(destinations.horizontal),
        'Vertical Custom Destinations': formatTargets(destinations.vertical),
        'Platforms Using Extra Outputs': Object.entries(this.streamingService.views.platforms)
          .filter(([, settings]) => settings?.display === 'both')
          .map(([platform]) => platform),
      },
      'Horizontal Uses Multistream': usesMultistream('horizontal'),
      'Vertical Uses Multistream': usesMultistream('vertical'),
    });
  }

  generateScenesSection() {
    const { activeScene, scenes } = this.scenesService.views;
    return new Section('Scenes', {
      'Active Scene': activeScene?.name,
      Scenes: new Fields(
        scenes.map(scene => [
          scene.name,
          scene.getItems().map(item => this.sources.generateSourceData(item.getSource(), item)),
        ]),
      ),
    });
  }

  generateTransitionsSection() {
    const { transitions, connections, defaultTransitionId } = this.transitionsService.state;
    return new Section('Transitions', {
      Transitions: transitions.map(({ id, name, type, duration }) => ({
        ID: id,
        Name: name,
        'Is Default': id === defaultTransitionId,
        Type: type,
        Duration: duration,
        Settings: this.transitionsService.getSettings(id),
      })),
      Connections: connections.map(({ fromSceneId, toSceneId, transitionId }) => ({
        'From Scene ID': fromSceneId,
        'To Scene ID': toSceneId,
        'Transition ID': transitionId,
      })),
    });
  }

  private logProblems(...problems: string[]) {
    for (const problem of problems) this.logProblem(problem);
  }
}
