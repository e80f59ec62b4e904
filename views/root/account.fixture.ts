import type { PlatformName } from 'services/platforms';
import { startStudio } from 'services/scenes/studio.fixture';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { UserService } from 'services/user';
import { setLoggedIn } from 'services/user/auth.fixture';

/** A studio whose user streams to these platforms, the first being the primary one. None: logged out. */
export async function startStudioWithAccount() {
  const studio = await startStudio(() => [import('services/restream')]);
  const user = studio.getService<UserService>('UserService');
  const { state: streamSettings } =
    studio.getService<StreamSettingsService>('StreamSettingsService');
  function streamTo(...names: PlatformName[]) {
    const platforms = Object.fromEntries(
      names.map(type => [type, { type, enabled: true, useCustomFields: false }]),
    );
    setLoggedIn(user, ...names);
    streamSettings.goLiveSettings = { platforms, customDestinations: [], advancedMode: false };
  }
  return { ...studio, streamSettings, streamTo };
}
