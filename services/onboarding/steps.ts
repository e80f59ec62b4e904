import { $t } from 'services/i18n';
import { getOS, OS } from 'services/utils/operating-system';

/** In the order in which they are shown. */
export enum EOnboardingSteps {
  MacPermissions = 'MacPermissions',
  StreamingOrRecording = 'StreamingOrRecording',
  Connect = 'Connect',
  PrimaryPlatformSelect = 'PrimaryPlatformSelect',
  FreshOrImport = 'FreshOrImport',
  ObsImport = 'ObsImport',
  HardwareSetup = 'HardwareSetup',
  ThemeSelector = 'ThemeSelector',
}

export type ImportSource = 'obs' | 'twitch';

/** What decides which steps a user gets. */
export interface OnboardingStepContext {
  recordingModeEnabled: boolean;
  existingSceneCollections: boolean;
  importedFrom: ImportSource | null;
  isTwitchStudioInstalled: boolean;
  isObsInstalled: boolean;
  isLoggedIn: boolean;
  isPartialQMAuth: boolean;
  platformSupportsThemes: boolean;
  /** Neither a login nor the themes can be had. */
  hasNoService: boolean;
}

type Condition = (context: OnboardingStepContext) => boolean;

export interface OnboardingStep {
  /** Names its view. */
  component: `${EOnboardingSteps}` | 'Optimize';
  /** It goes on by itself, without "Continue". */
  hideButton?: boolean;
  isPreboarding?: boolean;
  label?: string;
  /** Without one it is always shown. */
  cond?: Condition;
  isSkippable?: boolean | Condition;
}

const preboarding = { hideButton: true, isPreboarding: true };

const canImport: Condition = context => context.isObsInstalled || context.isTwitchStudioInstalled;

/** Built at each call: the labels are in the present language. */
export const ONBOARDING_STEPS = (): Record<EOnboardingSteps, OnboardingStep> => ({
  MacPermissions: {
    component: 'MacPermissions',
    ...preboarding,
    isSkippable: true,
    cond: () => getOS() === OS.Mac,
  },
  StreamingOrRecording: { component: 'StreamingOrRecording', ...preboarding },
  Connect: {
    component: 'Connect',
    ...preboarding,
    isSkippable: true,
    cond: context => !context.hasNoService,
  },
  PrimaryPlatformSelect: {
    component: 'PrimaryPlatformSelect',
    ...preboarding,
    cond: context => context.isPartialQMAuth,
  },
  FreshOrImport: {
    component: 'FreshOrImport',
    ...preboarding,
    cond: context => canImport(context) && !context.recordingModeEnabled,
  },
  ObsImport: {
    component: 'ObsImport',
    label: $t('Import'),
    hideButton: true,
    isSkippable: true,
    cond: context => context.importedFrom !== null && canImport(context),
  },
  HardwareSetup: {
    component: 'HardwareSetup',
    label: $t('Set Up Mic and Webcam'),
    isSkippable: true,
    cond: context => context.importedFrom === null,
  },
  ThemeSelector: {
    component: 'ThemeSelector',
    label: $t('Add a Theme'),
    hideButton: true,
    isSkippable: true,
    cond: context =>
      !context.hasNoService &&
      !context.existingSceneCollections &&
      context.importedFrom === null &&
      !context.recordingModeEnabled &&
      (!context.isLoggedIn || context.platformSupportsThemes),
  },
});

/** Those of the named steps that this user gets. */
export function selectSteps(names: EOnboardingSteps[], context: OnboardingStepContext) {
  const table = ONBOARDING_STEPS();
  return names
    .map(name => table[name])
    .filter(step => step.cond?.(context) ?? true)
    .map(({ isSkippable, ...step }) => ({
      ...step,
      isSkippable: typeof isSkippable === 'function' ? isSkippable(context) : isSkippable,
    }));
}
