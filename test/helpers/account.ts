import type { UserAuth } from 'services/user';
import type { RunningStudio } from './studio';

const auth: UserAuth = {
  apiToken: 'token',
  primaryPlatform: 'twitch',
  partition: 'persist:account',
  platforms: { twitch: { type: 'twitch' } },
};

/** From now on the studio looks as it does to a user who is logged in. */
export const setAccount = (studio: RunningStudio) =>
  studio.evaluate('main', `sm.getResource('UserService').testingFakeAuth(${JSON.stringify(auth)})`);
