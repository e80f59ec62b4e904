export enum ESafeModeStatus {
  Disabled = 'disabled',
  Enabled = 'enabled',
}

export const defaultSafeMode = {
  enabled: false,
  /** A request to switch it is under way. */
  loading: false,
  clearChat: true,
  clearQueuedAlerts: true,
  clearRecentEvents: true,
  disableChatAlerts: true,
  disableFollowerAlerts: true,
  emoteOnly: true,
  followerOnly: true,
  subOnly: true,
  enableTimer: false,
  timeInMinutes: 60,
};

export type SafeModeSettings = typeof defaultSafeMode;

const apiKeys = Object.entries({
  clearChat: 'clear_chat',
  clearQueuedAlerts: 'clear_queued_alerts',
  clearRecentEvents: 'clear_recent_events',
  disableChatAlerts: 'disable_chat_alerts',
  disableFollowerAlerts: 'disable_follower_alerts',
  emoteOnly: 'emote_only',
  followerOnly: 'follower_only',
  subOnly: 'sub_only',
  enableTimer: 'enable_timer',
  timeInMinutes: 'time_in_minutes',
}) as [keyof SafeModeSettings, string][];

export const toApiSettings = (settings: SafeModeSettings) =>
  Object.fromEntries(apiKeys.map(([field, key]) => [key, settings[field]]));

/** A missing key empties its field: null reaches the other windows. */
export const fromApiSettings = (data: Record<string, unknown>): Partial<SafeModeSettings> =>
  Object.fromEntries(apiKeys.map(([field, key]) => [field, data[key] ?? null]));
