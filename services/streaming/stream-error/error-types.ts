import { $t } from 'services/i18n';

interface ErrorTypeEntry {
  /** For the user. */
  readonly message: string;
  /** For the support staff, in reports only. */
  readonly action?: string;
}

/** Translated at each read: the table is older than the dictionaries. */
const entry = (message: () => string, action?: () => string): ErrorTypeEntry => ({
  get message() {
    return message();
  },
  get action() {
    return action?.();
  },
});

export const errorTypes = {
  PLATFORM_REQUEST_FAILED: entry(() => $t('The request to the platform failed')),
  TWITCH_MISSED_OAUTH_SCOPE: entry(() => $t('Missing required oauth scope')),
  TWITCH_BANNED_WORDS: entry(() => $t('Your stream title or description contain banned words')),
  PREPOPULATE_FAILED: entry(
    () => $t('Failed to fetch platform settings'),
    () => $t('error most likely occurred before going live'),
  ),
  SETTINGS_UPDATE_FAILED: entry(() => $t('Failed to update platform settings')),
  RESTREAM_DISABLED: entry(() => $t('The Multistream server is temporarily unavailable')),
  RESTREAM_SETUP_FAILED: entry(() => $t('Failed to configure the Multistream server')),
  DUAL_OUTPUT_RESTREAM_DISABLED: entry(() =>
    $t('The Multistream server is temporarily unavailable for Dual Output'),
  ),
  DUAL_OUTPUT_SETUP_FAILED: entry(() => $t('Failed to configure the Dual Output service')),
  YOUTUBE_STREAMING_DISABLED: entry(() =>
    $t('Your YouTube account is not enabled for live streaming'),
  ),
  YOUTUBE_THUMBNAIL_UPLOAD_FAILED: entry(() => $t('Failed to upload the thumbnail')),
  FACEBOOK_OAUTH_EXPIRED: entry(() => $t('Your login with Facebook has expired')),
  FACEBOOK_STREAMING_DISABLED: entry(() =>
    $t(
      "You're not eligible to Go Live, your profile needs to be at least 60 days old and your page needs to have at least 100 followers",
    ),
  ),
  TIKTOK_OAUTH_EXPIRED: entry(() =>
    $t('Failed to authenticate with TikTok, re-login or re-merge TikTok account'),
  ),
  TIKTOK_SCOPE_OUTDATED: entry(
    () => $t('Failed to update TikTok account. Please unlink and reconnect your TikTok account.'),
    () => $t('unlink and re-merge TikTok account, then restart Rirevur'),
  ),
  TIKTOK_STREAM_SCOPE_MISSING: entry(
    () => $t('Your TikTok account is not enabled for live streaming'),
    () => $t('confirm Live Access status with TikTok'),
  ),
  TIKTOK_STREAM_ACTIVE: entry(
    () => $t('You are already live on a another device'),
    () => $t('end stream on other device to start'),
  ),
  TIKTOK_GENERATE_CREDENTIALS_FAILED: entry(() =>
    $t('Failed to generate TikTok stream credentials. Confirm Live Access with TikTok.'),
  ),
  TIKTOK_USER_BANNED: entry(
    () => $t('Failed to generate TikTok stream credentials. Confirm Live Access with TikTok.'),
    () =>
      $t(
        'user might be blocked from streaming to TikTok but do not say they are. Refer them to TikTok',
      ),
  ),
  X_PREMIUM_ACCOUNT_REQUIRED: entry(() => $t('You need X premium account to go live on X.')),
  KICK_SCOPE_OUTDATED: entry(
    () => $t('Failed to update Kick account. Please unlink and reconnect your Kick account.'),
    () => $t('unlink and re-merge Kick account, then restart Rirevur'),
  ),
  KICK_START_STREAM_FAILED: entry(
    () => $t('Failed to start Kick stream. Please check permissions with Kick and try again'),
    () =>
      $t(
        'Kick request most likely failed due to incorrect or missing permissions. Unlink and re-merge Kick account, then restart Rirevur. If that fails, refer to Kick support',
      ),
  ),
  KICK_STREAM_KEY_MISSING: entry(
    () => $t('Kick stream key failed to generate due to missing permissions'),
    () =>
      $t(
        'confirm that a stream key has been generated with 2FA on Kick for use with Quillmarch Rirevur and if not ask the user to manually generate one',
      ),
  ),
  MACHINE_LOCKED: entry(() => $t('Your computer is locked')),
  LOGGED_OUT_ERROR: entry(
    () =>
      $t('You are currently logged out. Please log in or confirm your server url and stream key'),
    () => $t('user probably has an invalid server url or stream key'),
  ),
  UNKNOWN_STREAMING_ERROR_WITH_MESSAGE: entry(
    () => $t('Unknown error, please contact support'),
    () =>
      $t(
        'request rejected by streaming platform. If error shows the user is blocked, do not say that they are blocked but instead ask them to confirm their streaming status with the platform',
      ),
  ),
  UNKNOWN_STREAMING_ERROR: entry(
    () => $t('Unknown error with no further details, please contact support'),
    () =>
      $t(
        'request rejected by streaming platform with no other details provided. Confirm go live settings, streaming approval status and output settings',
      ),
  ),
  UNKNOWN_ERROR: entry(
    () => $t('An unknown error occurred'),
    () => $t('escalate to the engineering team'),
  ),
};

export type StreamErrorType = keyof typeof errorTypes;
