import type { PlatformName } from 'services/platforms/platform-names';
import type { UserAuth, UserState } from './records';

/** The record of an account that no server knows. */
export function createAuth(primaryPlatform: PlatformName, ...others: PlatformName[]): UserAuth {
  const platforms = [primaryPlatform, ...others].map(type => [
    type,
    { type, username: 'ann', id: `${type}-id`, token: `${type}-token` },
  ]);
  return {
    widgetToken: 'widget-1',
    apiToken: 'api-1',
    primaryPlatform,
    platforms: Object.fromEntries(platforms),
    hasRelogged: true,
  };
}

/** Puts such an account into the state, without any step of a login. No platform: nobody. */
export function setLoggedIn({ state }: { state: UserState }, ...platforms: PlatformName[]) {
  const [primary, ...others] = platforms;
  state.auth = primary && createAuth(primary, ...others);
  state.loginValidated = platforms.length > 0;
}
