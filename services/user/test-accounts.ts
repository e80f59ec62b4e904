import { getServiceInstance, Inject } from 'services/core';
import type { OnboardingService } from 'services/onboarding';
import { EPlatformCallResult, getPlatformService } from 'services/platforms';
import type { TikTokService } from 'services/platforms/tiktok';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { StreamSettingsService } from 'services/settings/streaming';
import { getDefined } from 'util/defined';
import type { UserService } from '.';
import type { PlatformAuth, UserAuth } from './records';

export interface DummyAccountSettings {
  tikTokLiveScope?: TikTokService['scope'];
  serverUrl?: string;
  streamKey?: string;
}

/** Accounts that a run of the tests makes up, without a login page. */
export class TestAccounts {
  @Inject() private onboardingService!: OnboardingService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private streamSettingsService!: StreamSettingsService;
  @Inject('UserService') private user!: UserService;

  async logIn(auth: UserAuth, isOnboardingTest: boolean, isNewUser: boolean) {
    const fake = structuredClone(auth);
    for (const entry of Object.values(fake.platforms)) entry.isFake = true;
    this.streamSettingsService.resetStreamSettings();
    await this.user.login(getPlatformService(getDefined(fake.primaryPlatform)), fake);
    if (isNewUser) this.sceneCollectionsService.newUserFirstLogin = true;
    if (!isOnboardingTest) this.onboardingService.finish();
  }

  async link(entry: PlatformAuth, { tikTokLiveScope, serverUrl, streamKey }: DummyAccountSettings) {
    this.user.UPDATE_PLATFORM({ ...entry, isFake: true });
    if (tikTokLiveScope) {
      getServiceInstance<TikTokService>('TikTokService').setLiveScope(tikTokLiveScope);
    }
    if (serverUrl && streamKey) {
      const service = getDefined(getPlatformService(entry.type));
      const settings = { ...service.state.settings, serverUrl, streamKey };
      await service.putChannelInfo(settings);
    }
    return EPlatformCallResult.Success;
  }
}
