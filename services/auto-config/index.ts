import { NodeObs } from 'obs-api';
import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { VideoSettingsService } from 'services/video-settings';

export interface ConfigProgress {
  event: 'starting_step' | 'progress' | 'stopping_step' | 'done' | 'error';
  /** The step, or what went wrong. */
  description: string;
  percentage?: number;
  continent?: string;
}

/** By the step that has ended. */
const nextSteps = {
  bandwidth_test: 'StartStreamEncoderTest',
  streamingEncoder_test: 'StartRecordingEncoderTest',
  recordingEncoder_test: 'StartCheckSettings',
  checking_settings: 'StartSaveStreamSettings',
  saving_service: 'StartSaveSettings',
  setting_default_settings: 'StartSaveStreamSettings',
} as const;

const doneDelay = 1000;

/** Leads the engine's automatic configuration from step to step. The studio starts no such run. */
export class AutoConfigService extends Service {
  @Inject() private videoSettingsService!: VideoSettingsService;

  configProgress = new Subject<ConfigProgress>();

  async start() {}

  async startRecording() {}

  handleProgress(progress: ConfigProgress) {
    const { event, description } = progress;
    if (event === 'stopping_step' && Object.hasOwn(nextSteps, description)) {
      NodeObs[nextSteps[description as keyof typeof nextSteps]]();
    } else if (event === 'error') {
      NodeObs.StartSetDefaultSettings();
      NodeObs.TerminateAutoConfig();
      this.configProgress.next(progress);
    } else if (event === 'done') {
      this.finish();
    }
  }

  handleRecordingProgress(progress: ConfigProgress) {
    if (progress.event !== 'stopping_step') return;
    if (progress.description === 'recordingEncoder_test') {
      NodeObs.StartSaveSettings();
      return;
    }
    this.finish();
    setTimeout(() => this.configProgress.next({ ...progress, event: 'done' }), doneDelay);
  }

  private finish() {
    NodeObs.TerminateAutoConfig();
    this.videoSettingsService.migrateAutoConfigSettings();
  }
}
