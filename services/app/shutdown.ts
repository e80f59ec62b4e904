import { IPC, NodeObs } from 'obs-api';
import type { IpcServerService } from 'services/api/ipc-server';
import type { TcpServerService } from 'services/api/tcp-server';
import { Inject } from 'services/core';
import type { CrashReporterService } from 'services/crash-reporter';
import type { FileManagerService } from 'services/file-manager';
import type { GameOverlayService } from 'services/game-overlay';
import type { GuestCamService } from 'services/guest-cam';
import type { HighlighterService } from 'services/highlighter';
import type { KeyListenerService } from 'services/key-listener';
import type { MarkersService } from 'services/markers';
import type { PerformanceService } from 'services/performance';
import type { PlatformAppsService } from 'services/platform-apps';
import type { SceneCollectionsService } from 'services/scene-collections';
import { vault } from 'services/secrets/vault';
import type { StreamAvatarService } from 'services/stream-avatar';
import type { StreamingService } from 'services/streaming';
import type { TransitionsService } from 'services/transitions';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import type { VideoSettingsService } from 'services/video-settings';
import type { WindowsService } from 'services/windows';
import { sleep } from 'util/time';
import { attempt } from './steps';

const day = 24 * 60 * 60_000;

/** Steps that may take longer than others. */
const limits: Record<string, number | undefined> = {
  // It may wait for the user.
  'Saving what can still be saved': day,
  // Scenes that are just being loaded must be whole first: without the engine their file would seem damaged.
  'Saving the scenes': 120_000,
  // A disk that is away is waited for.
  'Completing the recording': 120_000,
};

/** Puts everything in order before the worker ends. No failure keeps the steps after it from running. */
export class Shutdown {
  @Inject() private streamAvatarService!: StreamAvatarService;
  @Inject() private crashReporterService!: CrashReporterService;
  @Inject() private keyListenerService!: KeyListenerService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private guestCamService!: GuestCamService;
  @Inject() private highlighterService!: HighlighterService;
  @Inject() private markersService!: MarkersService;
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private windowsService!: WindowsService;
  @Inject() private ipcServerService!: IpcServerService;
  @Inject() private userService!: UserService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private performanceService!: PerformanceService;
  @Inject() private transitionsService!: TransitionsService;
  @Inject() private videoSettingsService!: VideoSettingsService;
  @Inject() private gameOverlayService!: GameOverlayService;
  @Inject() private fileManagerService!: FileManagerService;
  @Inject() private tcpServerService!: TcpServerService;

  async run(onStarted: () => void) {
    let outputsEnded: Promise<void> | undefined;
    const steps: Record<string, () => unknown> = {
      'Closing the control API': () => this.tcpServerService.shutdown(),
      'Showing that the studio ends': () => sleep(300),
      'Telling the engine': () => NodeObs.InitShutdownSequence(),
      'Ending the avatar': () => this.streamAvatarService.stopAvatarProcess(),
      'Ending the vision program': () => this.streamAvatarService.stopVisionProcess(),
      'Noting the shutdown': () => this.crashReporterService.beginShutdown(),
      'Telling the views': onStarted,
      'Freeing the keys': () => this.keyListenerService.shutdown(),
      // Before their scene is taken apart. The scenes are saved while the last file is completed.
      'Stopping the outputs': () => {
        outputsEnded = this.streamingService.shutdown();
      },
      // Or they would wait on camera, as for a host whose line has dropped.
      'Sending the guests home': () => void this.guestCamService.stop(),
      'Unloading apps': () => this.platformAppsService.shutdown(),
      'Sending the last statistics': () => this.usageStatisticsService.flushEvents(),
      'Closing the windows': () => this.windowsService.shutdown(),
      'Saving what can still be saved': () => this.sceneCollectionsService.saveForGood(),
      'Ending the calls of windows': () => this.ipcServerService.stopListening(),
      'Ending the detectors': () => this.highlighterService.shutdown(),
      "Keeping the user's session": () => this.userService.flushUserSession(),
      'Saving the scenes': () => this.sceneCollectionsService.deinitialize(),
      'Completing the recording': () => outputsEnded,
      'Ending the monitoring': () => this.performanceService.stop(),
      'Releasing the transitions': () => this.transitionsService.shutdown(),
      'Releasing the canvases': () => this.videoSettingsService.shutdown(),
      'Removing the game overlay': () => this.gameOverlayService.destroy(),
      'Writing the markers': () => this.markersService.flush(),
      'Sealing the secrets': () => vault.flush(),
      'Writing the last files': () => this.fileManagerService.flushAll(),
      'Ending the reports of sources': () => NodeObs.RemoveSourceCallback(),
      'Ending the reports of transitions': () => NodeObs.RemoveTransitionCallback(),
      'Ending the reports of meters': () => NodeObs.RemoveVolmeterCallback(),
      'Ending the reports of outputs': () => NodeObs.OBS_service_removeCallback(),
      'Ending the engine': () => IPC.disconnect(),
      'Noting the clean exit': () => this.crashReporterService.endShutdown(),
    };
    for (const [name, step] of Object.entries(steps)) await attempt(name, step, limits[name]);
  }
}
