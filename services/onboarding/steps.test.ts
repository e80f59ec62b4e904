import { expect, test, vi } from 'vitest';
import { EOnboardingSteps, type OnboardingStepContext, selectSteps } from './steps';

vi.mock('services/utils/operating-system', async load => ({
  ...(await load<object>()),
  getOS: () => 'linux',
}));

const newUser: OnboardingStepContext = {
  recordingModeEnabled: false,
  existingSceneCollections: false,
  importedFrom: null,
  isTwitchStudioInstalled: false,
  isObsInstalled: false,
  isLoggedIn: false,
  isPartialQMAuth: false,
  platformSupportsThemes: false,
  hasNoService: false,
};

const login = 'StreamingOrRecording Connect';

test.each<[Partial<OnboardingStepContext>, string]>([
  [{}, `${login} HardwareSetup ThemeSelector`],
  [{ isPartialQMAuth: true }, `${login} PrimaryPlatformSelect HardwareSetup ThemeSelector`],
  [{ isLoggedIn: true }, `${login} HardwareSetup`],
  [{ isLoggedIn: true, platformSupportsThemes: true }, `${login} HardwareSetup ThemeSelector`],
  [{ existingSceneCollections: true }, `${login} HardwareSetup`],
  [{ isObsInstalled: true, recordingModeEnabled: true }, `${login} HardwareSetup`],
  [{ isTwitchStudioInstalled: true, importedFrom: 'twitch' }, `${login} FreshOrImport ObsImport`],
  [{ hasNoService: true }, 'StreamingOrRecording HardwareSetup'],
])('with %o the steps are %s', (facts, expected) => {
  const steps = selectSteps(Object.values(EOnboardingSteps), { ...newUser, ...facts });
  expect(steps.map(step => step.component).join(' ')).toBe(expected);
});
