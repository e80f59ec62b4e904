import type { Subscription } from 'rxjs';
import type { ConfigProgress } from 'services/auto-config';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { injectState } from 'views/store';

/** The steps of a run, in their order. */
const getSummaries = (continent = ''): Record<string, string> => ({
  detecting_location: $t('Detecting your location...'),
  location_found: $t('Detected %{continent}', { continent }),
  bandwidth_test: $t('Performing bandwidth test...'),
  streamingEncoder_test: $t('Testing streaming encoder...'),
  recordingEncoder_test: $t('Testing recording encoder...'),
  checking_settings: $t('Attempting stream...'),
  setting_default_settings: $t('Reverting to defaults...'),
  saving_service: $t('Applying stream settings...'),
  saving_settings: $t('Applying general settings...'),
});

interface Frame {
  setProcessing(processing: boolean): void;
  next(): void;
}

/** One run of the automatic configuration, as the user sees it. */
export class OptimizeModule {
  state = injectState({
    optimizingState: 'initial' as 'initial' | 'running' | 'error',
    stepInfo: null as { description: string; summary?: string; percentage?: number } | null,
  });

  private subscription?: Subscription;

  constructor(private readonly frame: Frame) {}

  destroy() {
    this.subscription?.unsubscribe();
  }

  get percentage() {
    const steps = Object.keys(getSummaries());
    return (100 * (steps.indexOf(this.state.stepInfo?.description ?? '') + 1)) / steps.length;
  }

  optimize() {
    const { AutoConfigService, RecordingModeService } = Services;
    this.state.setOptimizingState('running');
    this.frame.setProcessing(true);
    this.subscription = AutoConfigService.configProgress.subscribe(record => this.follow(record));
    if (RecordingModeService.views.isRecordingModeEnabled)
      AutoConfigService.actions.startRecording();
    else AutoConfigService.actions.start();
  }

  private follow({ event, description, percentage, continent }: ConfigProgress) {
    if (['starting_step', 'progress', 'stopping_step'].includes(event)) {
      const summary = getSummaries(continent)[description];
      this.state.setStepInfo({ description, summary, percentage });
      return;
    }
    this.frame.setProcessing(false);
    this.subscription?.unsubscribe();
    if (event === 'done') {
      this.frame.next();
    } else {
      console.log('AutoConfigService error:', description);
      this.state.setOptimizingState('error');
    }
  }
}
