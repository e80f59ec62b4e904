import type { PlatformName } from 'services/platforms/platform-names';
import { createAuth } from 'services/user/auth.fixture';
import type { RunningStudio } from './studio';

/** Logs in a user whom no server knows. The account is an old one, which keeps the whole menu. */
export const setAccount = (studio: RunningStudio, platform: PlatformName = 'twitch') =>
  studio.evaluate(
    'main',
    `{
      const user = sm.getResource('UserService');
      user.SET_USER(1, '2020-01-01');
      user.testingFakeAuth(${JSON.stringify({ ...createAuth(platform), partition: 'persist:account' })});
    }`,
  );
