import type { PlatformName } from './platform-names';

export * from './platform-names';

export enum EPlatformCallResult {
  Success,
  Error,
  TwitchTwoFactor,
  YoutubeStreamingDisabled,
  TwitchScopeMissing,
  TikTokStreamScopeMissing,
  TikTokScopeOutdated,
  KickScopeOutdated,
}

export type PlatformCapability =
  | 'title'
  | 'description'
  | 'chat'
  | 'game'
  | 'user-info'
  | 'stream-schedule'
  | 'account-merging'
  | 'tallylines'
  | 'themes'
  | 'viewerCount'
  | 'scope-validation'
  | 'tags'
  | 'dualStream'
  | 'resolutionPreset';

export interface PlatformServiceInterface {
  readonly displayName: string;
  /** Empty for a platform that is reached through the maker's API. */
  readonly apiBase: string;
  readonly chatUrl: string;
  readonly state: {
    settings: Record<string, unknown> | null;
    viewersCount: number;
    isPrepopulated: boolean;
  };
  /** Of the current stream. */
  averageViewers: number;
  peakViewers: number;
  readonly authUrl: string;
  readonly mergeUrl: string;
  readonly authWindowOptions: { width: number; height: number };
  validatePlatform(): Promise<EPlatformCallResult>;
  fetchUserInfo(): Promise<{ username?: string }>;
  putChannelInfo(settings: Record<string, unknown>): Promise<void>;
  hasCapability(capability: PlatformCapability): boolean;
  afterGoLive(): Promise<void>;
  afterStopStream?(): Promise<void>;
  /** Only Twitch answers this. */
  fetchStreamKey?(): Promise<string>;
  /** Where viewers watch the current stream. */
  readonly streamPageUrl?: string;
  /** Where the user manages it; Facebook has the second. */
  readonly dashboardUrl?: string;
  readonly streamDashboardUrl?: string;
  /** Whether the main window may show the live dock. */
  liveDockEnabled?: boolean;
}

/** No platform has a service while nobody can log in. */
export function getPlatformService(_platform: PlatformName): PlatformServiceInterface | undefined {
  return undefined;
}
