import { Inject, ViewHandler } from 'services/core';
import type { ObsImporterService } from 'services/obs-importer';
import { getPlatformService } from 'services/platforms';
import type { RecordingModeService } from 'services/recording-mode';
import type { TwitchStudioImporterService } from 'services/twitch-studio-importer';
import type { UserService } from 'services/user';
import type { OnboardingState } from '.';
import {
  EOnboardingSteps,
  ONBOARDING_STEPS,
  type OnboardingStep,
  type OnboardingStepContext,
  selectSteps,
} from './steps';

export class OnboardingViews extends ViewHandler<OnboardingState> {
  @Inject() private obsImporterService!: ObsImporterService;
  @Inject() private recordingModeService!: RecordingModeService;
  @Inject() private twitchStudioImporterService!: TwitchStudioImporterService;
  @Inject() private userService!: UserService;

  /** They come and go with what the user has done so far. */
  get steps() {
    return this.makeSteps(this.context);
  }

  get totalSteps() {
    return this.steps.length;
  }

  /** The step that was asked for alone, whatever its condition says. */
  get singletonStep(): OnboardingStep | undefined {
    const { isLogin, isHardware, isImport } = this.state.options;
    const table = ONBOARDING_STEPS();
    if (isLogin) {
      return this.userService.views.isPartialQMAuth ? table.PrimaryPlatformSelect : table.Connect;
    }
    if (isHardware) return table.HardwareSetup;
    return isImport ? table.ObsImport : undefined;
  }

  makeSteps(context: OnboardingStepContext) {
    return this.getSteps(Object.values(EOnboardingSteps))(context);
  }

  getSteps(names: EOnboardingSteps[]) {
    return (context: OnboardingStepContext) => selectSteps(names, context);
  }

  private get context(): OnboardingStepContext {
    const { isLoggedIn, isPartialQMAuth, hasNoService, platform } = this.userService.views;
    return {
      recordingModeEnabled: this.recordingModeService.views.isRecordingModeEnabled,
      existingSceneCollections: this.state.existingSceneCollections,
      importedFrom: this.state.importedFrom,
      isTwitchStudioInstalled: this.twitchStudioImporterService.views.isTwitchStudioInstalled(),
      isObsInstalled: this.obsImporterService.views.isOBSinstalled(),
      isLoggedIn,
      isPartialQMAuth,
      hasNoService,
      platformSupportsThemes: Boolean(
        platform && getPlatformService(platform.type)?.hasCapability('themes'),
      ),
    };
  }
}
