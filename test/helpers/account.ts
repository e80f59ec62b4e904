import { createAuth } from 'services/user/auth.fixture';
import type { RunningStudio } from './studio';

const auth = { ...createAuth('twitch'), partition: 'persist:account' };

/** Logs in a user whom no server knows. The account is an old one, which keeps the whole menu. */
export const setAccount = (studio: RunningStudio) =>
  studio.evaluate(
    'main',
    `{
      const user = sm.getResource('UserService');
      user.SET_USER(1, '2020-01-01');
      user.testingFakeAuth(${JSON.stringify(auth)});
    }`,
  );
