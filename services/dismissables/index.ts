import { mutation, PersistentStatefulService, ViewHandler } from 'services/core';

export enum EDismissable {
  LoginPrompt = 'login_prompt',
  NewSideNav = 'new_side_nav',
  CustomMenuSettings = 'custom_menu_settings',
  TikTokEligible = 'tiktok_eligible',
  TikTokReapply = 'tiktok_reapply',
  TikTokRejected = 'tiktok_rejected',
  EnhancedBroadcasting = 'enhanced_broadcasting',
  HighlighterNotification = 'highlighter_notification',
  GuestCamFirstTimeModal = 'guest_cam_first_time',
  PairviewRollout = 'pairview_rollout',
}

/** What has been dismissed, by its key. */
type DismissablesState = Record<string, true>;

class DismissablesViews extends ViewHandler<DismissablesState> {
  shouldShow(key: string) {
    return !Object.hasOwn(this.state, key);
  }
}

/** Hints, badges and banners that show until the user has dismissed them once. */
export class DismissablesService extends PersistentStatefulService<DismissablesState> {
  override get views() {
    return new DismissablesViews(this.state);
  }

  dismiss(key: string) {
    this.DISMISS(key);
  }

  @mutation()
  private DISMISS(key: string) {
    this.state[key] = true;
  }
}
