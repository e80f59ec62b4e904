import { InheritMutations, InitAfter } from 'services/core';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import { BasePlatformService, basePlatformState } from '../base-platform';
import {
  EPlatformCallResult,
  type PlatformCapability,
  type PlatformServiceInterface,
  type PlatformSettings,
  type PlatformState,
} from '../platform-interface';

export interface InstagramGoLiveSettings extends PlatformSettings {
  streamUrl: string;
  /** Lasts one stream. */
  streamKey: string;
}

type InstagramState = PlatformState<InstagramGoLiveSettings>;

/** The studio never talks to Instagram: the user copies server and key from there. */
@InheritMutations()
@InitAfter('UserService')
export class InstagramService
  extends BasePlatformService<InstagramState>
  implements PlatformServiceInterface
{
  static override initialState: InstagramState = {
    ...basePlatformState,
    settings: { title: '', streamUrl: '', streamKey: '' },
  };

  readonly platform = 'instagram';
  readonly displayName = 'Instagram';
  readonly capabilities = new Set<PlatformCapability>(['resolutionPreset', 'title']);
  readonly authWindowOptions = {};
  readonly apiBase = '';
  readonly chatUrl = '';

  override init() {
    super.init();
    this.syncSettingsWithLocalStorage();
    this.updateSettings({ streamKey: '' });
  }

  override get authUrl() {
    return '';
  }

  /** It has no chat of its own to show. */
  get liveDockEnabled() {
    return this.streamingService.views.isMultiplatformMode;
  }

  protected override get lastingSettings() {
    return { ...this.state.settings, streamKey: '' };
  }

  updateSettings(patch: Partial<InstagramGoLiveSettings>) {
    this.UPDATE_STREAM_SETTINGS(patch);
  }

  override async validatePlatform() {
    const { streamKey, streamUrl } = this.state.settings;
    return streamKey && streamUrl ? EPlatformCallResult.Success : EPlatformCallResult.Error;
  }

  async prepopulateInfo() {
    this.SET_PREPOPULATED(true);
  }

  async beforeGoLive(goLiveSettings: GoLiveSettingsRecord) {
    const settings = this.getOwnSettings(goLiveSettings);
    const { streamKey: key, streamUrl: server } = settings;
    this.setStreamTarget({ streamType: 'rtmp_custom', key, server });
    this.SET_STREAM_KEY(key);
    this.updateSettings(settings);
    this.setPlatformContext('instagram');
  }

  async putChannelInfo(_settings: InstagramGoLiveSettings) {}

  async afterStopStream() {
    this.updateSettings({ streamKey: '' });
  }

  async fetchNewToken() {}

  /** The link exists on this machine alone. */
  override unlink() {
    this.userService.UNLINK_PLATFORM('instagram');
  }

  protected override forgetAccount() {
    super.forgetAccount();
    this.updateSettings({ streamKey: '' });
  }
}
