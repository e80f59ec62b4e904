import { ONBOARDING_STEPS, type OnboardingStep } from 'services/onboarding';
import { getEnvironment } from 'util/build-mode';
import { Services } from 'views/services';
import { injectState } from 'views/store';

/** Where the user stands in the steps, which come and go under the index. */
export class OnboardingModule {
  state = injectState({
    stepIndex: 0,
    processing: false,
    /** It stays in sight while it ends the very state that has brought it up. */
    heldStep: null as OnboardingStep['component'] | null,
  });

  get steps() {
    return Services.OnboardingService.views.steps;
  }

  get totalSteps() {
    return Services.OnboardingService.views.totalSteps;
  }

  get singletonStep() {
    return Services.OnboardingService.views.singletonStep;
  }

  get currentStep(): OnboardingStep | undefined {
    const name = getEnvironment().QMD_FORCE_ONBOARDING_STEP || this.state.heldStep;
    if (name) return Object.values(ONBOARDING_STEPS()).find(step => step.component === name);
    return this.singletonStep ?? this.steps[this.state.stepIndex];
  }

  get preboardingOffset() {
    return this.steps.filter(step => step.isPreboarding).length;
  }

  get isLogin() {
    return Services.OnboardingService.state.options.isLogin;
  }

  get isRecordingModeEnabled() {
    return Services.RecordingModeService.views.isRecordingModeEnabled;
  }

  setRecordingMode(enabled: boolean) {
    Services.RecordingModeService.setRecordingMode(enabled);
    if (enabled) Services.RecordingModeService.setUpRecordingFirstTimeSetup();
  }

  setImportFromObs() {
    Services.OnboardingService.setImport('obs');
  }

  setImportFromTwitch() {
    Services.OnboardingService.setImport('twitch');
  }

  next(isSkip = false) {
    const { OnboardingService, RecordingModeService, UserService } = Services;
    const { processing, stepIndex } = this.state;
    if (processing || (this.isLogin && UserService.views.isPartialQMAuth)) return;
    const isFirstHardwareSetup =
      this.currentStep?.component === 'HardwareSetup' &&
      !OnboardingService.state.options.isHardware;
    if (this.isRecordingModeEnabled && isFirstHardwareSetup && !isSkip) {
      RecordingModeService.actions.addRecordingWebcam();
    }
    if (this.singletonStep || stepIndex >= this.totalSteps - 1) this.finish();
    else this.state.setStepIndex(stepIndex + 1);
  }

  finish() {
    if (!this.singletonStep) {
      Services.UsageStatisticsService.actions.recordShown('Onboarding', 'completed');
    }
    Services.OnboardingService.actions.finish();
  }
}
