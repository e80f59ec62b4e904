export enum EPlatform {
  Twitch = 'twitch',
  YouTube = 'youtube',
  Facebook = 'facebook',
  TikTok = 'tiktok',
  Trovo = 'trovo',
  Twitter = 'twitter',
  Instagram = 'instagram',
  Kick = 'kick',
}

export type PlatformName = `${EPlatform}`;

/** Stored reports name a platform by its place in this list. */
export const platformList: readonly EPlatform[] = [
  EPlatform.Facebook,
  EPlatform.TikTok,
  EPlatform.Trovo,
  EPlatform.Twitch,
  EPlatform.YouTube,
  EPlatform.Twitter,
  EPlatform.Instagram,
  EPlatform.Kick,
];

/** Their login runs in the user's browser; that of the others in a window of the studio. */
export const externalAuthPlatforms: readonly PlatformName[] = [
  'youtube',
  'twitch',
  'twitter',
  'tiktok',
  'kick',
];
