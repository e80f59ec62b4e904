import type { IpcServerService } from 'services/api/ipc-server';
import type { TcpServerService } from 'services/api/tcp-server';
import { getServiceInstance, Inject } from 'services/core';
import type { CrashReporterService } from 'services/crash-reporter';
import type { OnboardingService } from 'services/onboarding';
import type { PatchNotesService } from 'services/patch-notes';
import type { PerformanceService } from 'services/performance';
import type { ProtocolLinksService } from 'services/protocol-links';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { UserService } from 'services/user';
import { getOS, OS } from 'services/utils/operating-system';
import type { VideoEncodingOptimizationService } from 'services/video-encoding-optimizations';
import { getStartRecord } from 'shell/client/ipc';
import { warnOfFailure } from 'util/requests';
import type { AppService } from './index';
import { attempt } from './steps';

/**
 * Brings the services to life in their order. Without its scenes, or without an ear for the windows,
 * there is no studio; it does without everything else.
 */
export class StartUp {
  @Inject() private appService!: AppService;
  @Inject() private userService!: UserService;
  @Inject() private crashReporterService!: CrashReporterService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private onboardingService!: OnboardingService;
  @Inject() private performanceService!: PerformanceService;
  @Inject() private ipcServerService!: IpcServerService;
  @Inject() private tcpServerService!: TcpServerService;
  @Inject() private patchNotesService!: PatchNotesService;
  @Inject() private protocolLinksService!: ProtocolLinksService;
  @Inject() private videoEncodingOptimizationService!: VideoEncodingOptimizationService;

  /** Answers whether the first steps are shown to a new user. */
  async run(): Promise<boolean> {
    await attempt('Noting the start', () => this.crashReporterService.noteStart());
    // Windows only read its state, so nothing else would start it.
    await attempt('The preferences', () => getServiceInstance('CustomizationService'));
    await attempt('Message boxes', () => getServiceInstance('MessageBoxesService'));
    this.appService.downloadAutoGameCaptureConfig().catch(failure => {
      warnOfFailure('The list of games could not be updated', failure);
    });
    // It loads the scenes, which may take any time. Its requests have limits of their own.
    await this.userService.autoLogin().catch(error => console.error('Auto login failed:', error));
    await attempt('The report of the last run', () => this.crashReporterService.beginStartup());
    const collections = this.sceneCollectionsService;
    if (!collections.collectionLoaded) await collections.initialize();

    await attempt("The user's encoder settings", () =>
      this.videoEncodingOptimizationService.restorePreviousValues(),
    );
    // The first steps read from their states whether there is anything to import.
    for (const importer of ['ObsImporterService', 'TwitchStudioImporterService']) {
      await attempt('The search for other studios', () => getServiceInstance(importer));
    }
    const onboarded = this.onboardingService.startOnboardingIfRequired();
    await attempt('The clipboard', () => getServiceInstance('ClipboardService'));
    this.ipcServerService.listen();
    await attempt('Monitoring', () => this.performanceService.startMonitoringPerformance());
    await attempt('The control API', () => this.tcpServerService.listen());
    await attempt('Patch notes', () => this.patchNotesService.showPatchNotesIfRequired(onboarded));
    await attempt('The record of this run', () => this.crashReporterService.endStartup());
    if (getOS() === OS.Mac) {
      await attempt('The Touch Bar', () => getServiceInstance('TouchBarService'));
    }
    await attempt('Links', () => this.protocolLinksService.start(getStartRecord().argv));
    await attempt('The menu bar', () => getServiceInstance('ApplicationMenuService'));
    return onboarded;
  }
}
