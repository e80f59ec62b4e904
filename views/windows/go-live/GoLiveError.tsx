import { Button } from 'antd';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Translate } from 'views/shared/Translate';
import {
  KickStreamKeySteps,
  MultistreamError,
  navigatePlatformMerge,
  PlatformRequestError,
  RemergeError,
  SettingsUpdateError,
} from './error-boxes';
import { useGoLiveSettings } from './go-live-settings-module';
import { MessageLayout } from './MessageLayout';

/** Explains why going live has failed, and offers what may help. */
export function GoLiveError() {
  const { error } = useGoLiveSettings();
  if (!error) return null;
  const { platform } = error;
  const plainBox = <MessageLayout error={error} />;

  switch (error.type) {
    case 'PREPOPULATE_FAILED':
      return platform ? <PlatformRequestError error={error} platform={platform} /> : plainBox;
    case 'KICK_START_STREAM_FAILED':
      return (
        <PlatformRequestError
          error={error}
          platform="kick"
          message={$t('Failed to start stream on Kick.')}
        />
      );
    case 'SETTINGS_UPDATE_FAILED':
      return platform ? <SettingsUpdateError error={error} platform={platform} /> : plainBox;
    case 'TWITCH_MISSED_OAUTH_SCOPE':
      return <RemergeError platform="twitch" />;
    case 'TIKTOK_SCOPE_OUTDATED':
      return <RemergeError platform="tiktok" />;
    case 'KICK_SCOPE_OUTDATED':
      return <RemergeError platform="kick" />;
    case 'RESTREAM_DISABLED':
    case 'RESTREAM_SETUP_FAILED':
      return <MultistreamError error={error} />;
    case 'DUAL_OUTPUT_RESTREAM_DISABLED':
    case 'DUAL_OUTPUT_SETUP_FAILED':
      return (
        <MessageLayout error={error}>
          <p>
            {$t(
              'Please try again. If the issue persists, you can stream in single output mode instead.',
            )}
          </p>
        </MessageLayout>
      );
    case 'YOUTUBE_STREAMING_DISABLED':
      return (
        <MessageLayout message={error.message}>
          <p>
            {$t(
              'Please enable your account for live streaming, and wait 24 hours before attempting to stream.',
            )}
          </p>
          <Button
            type="primary"
            danger
            onClick={() => Services.YoutubeService.actions.openYoutubeEnable()}
          >
            {$t('Enable Live Streaming')}
          </Button>
        </MessageLayout>
      );
    case 'TIKTOK_OAUTH_EXPIRED':
      return (
        <MessageLayout error={error} hasButton>
          <Translate message={$t('tiktokReAuthError')}>
            <Button
              slot="connectButton"
              type="primary"
              danger
              onClick={() => navigatePlatformMerge('tiktok')}
            />
          </Translate>
        </MessageLayout>
      );
    case 'TIKTOK_STREAM_SCOPE_MISSING':
      return (
        <MessageLayout
          error={error}
          message={$t('Your TikTok account is not enabled for live streaming.')}
        />
      );
    case 'TIKTOK_GENERATE_CREDENTIALS_FAILED':
      return (
        <MessageLayout
          error={error}
          message={$t(
            'Failed to generate TikTok stream credentials. Confirm Live Access with TikTok.',
          )}
        />
      );
    case 'FACEBOOK_OAUTH_EXPIRED':
      return (
        <MessageLayout error={error} hasButton>
          <p>{$t('Facebook asks for a new one every 60 days.')}</p>
          <Button type="primary" danger onClick={() => navigatePlatformMerge('facebook')}>
            {$t('Link Facebook Again')}
          </Button>
        </MessageLayout>
      );
    case 'FACEBOOK_STREAMING_DISABLED':
      return (
        <MessageLayout>
          {$t(
            "You're not eligible to Go Live, your profile needs to be at least 60 days old and your page needs to have at least 100 followers. Click the notification to learn more.",
          )}
        </MessageLayout>
      );
    case 'KICK_STREAM_KEY_MISSING':
      return <KickStreamKeySteps error={error} />;
    case 'MACHINE_LOCKED':
      return (
        <MessageLayout error={error}>
          <p>{$t('You could try locking and unlocking your computer to fix this error.')}</p>
        </MessageLayout>
      );
    default:
      return plainBox;
  }
}
