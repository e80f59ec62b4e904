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
};

test.each<[Partial<OnboardingStepContext>, string]>([
  [{}, 'HardwareSetup ThemeSelector'],
  [{ isPartialQMAuth: true }, 'PrimaryPlatformSelect HardwareSetup ThemeSelector'],
  [{ isLoggedIn: true }, 'HardwareSetup'],
  [{ isLoggedIn: true, platformSupportsThemes: true }, 'HardwareSetup ThemeSelector'],
  [{ existingSceneCollections: true }, 'HardwareSetup'],
  [{ isObsInstalled: true, recordingModeEnabled: true }, 'HardwareSetup'],
  [{ isTwitchStudioInstalled: true, importedFrom: 'twitch' }, 'FreshOrImport ObsImport'],
])('with %o the login is followed by %s', (facts, following) => {
  const steps = selectSteps(Object.values(EOnboardingSteps), { ...newUser, ...facts });
  const names = steps.map(step => step.component).join(' ');
  expect(names).toBe(`StreamingOrRecording Connect ${following}`);
});
