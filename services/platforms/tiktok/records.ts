import type { CanvasDisplay } from 'services/video/canvas-display';
import type { PlatformSettings, PlatformState } from '../platform-interface';

/** "approved" gets server and key from the maker's API, "legacy" enters them; "relog" has an outdated link. */
export type TikTokLiveScope = 'approved' | 'legacy' | 'denied' | 'never-applied' | 'relog';

export enum ETikTokLiveScopeReason {
  RELOG = -1,
  NOT_APPROVED,
  APPROVED,
  APPROVED_OBS,
}

export enum ETikTokAudienceType {
  ALL,
  MATURE,
}

export enum ETikTokErrorTypes {
  ACCESS_TOKEN_INVALID = 'access_token_invalid',
  INTERNAL_ERROR = 'internal_error',
  INVALID_FILE_UPLOAD = 'invalid_file_upload',
  INVALID_PARAMS = 'invalid_params',
  RATE_LIMIT_EXCEEDED = 'rate_limit_exceeded',
  SCOPE_NOT_AUTHORIZED = 'scope_not_authorized',
  SCOPE_PERMISSION_MISSED = 'scope_permission_missed',
  USER_HAS_NO_LIVE_AUTH = 'user_has_no_live_auth',
  TIKTOK_ALREADY_LIVE = 'user_already_live',
  OK = 'ok',
}

export interface TikTokGoLiveSettings extends PlatformSettings {
  liveScope?: TikTokLiveScope;
  /** These two last one stream. */
  serverUrl?: string;
  streamKey?: string;
  display?: CanvasDisplay;
  /** The category's id. */
  game?: string;
  audienceType?: string;
}

export interface AudienceControlsAnswer {
  /** The user has no choice. */
  disable: boolean;
  info_type: ETikTokAudienceType;
  types: { key: ETikTokAudienceType; label: string }[];
}

export interface TikTokAudienceControls {
  disable: boolean;
  audienceType: string;
  types: { value: string; label: string }[];
}

export interface LiveAccessStatus {
  reason?: ETikTokLiveScopeReason;
  application_status?: { status: string; timestamp?: string | number | null };
  audience_controls_info?: AudienceControlsAnswer;
  user?: { username: string };
  info?: unknown[];
  categories?: { game_mask_id: string; full_name: string }[];
}

export interface StartedStream {
  id?: string;
  rtmp: string;
  key: string;
  chat_url?: string;
}

export interface TikTokState extends PlatformState<TikTokGoLiveSettings> {
  /** These two of the last approved start. */
  broadcastId: string;
  chatUrl: string;
  username: string;
  gameName: string;
  audienceControlsInfo: TikTokAudienceControls;
  /** When TikTok has rejected the user's application. */
  dateDenied?: string | number | null;
}
