import { Button } from 'antd';
import { useEffect } from 'react';
import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { ENotificationType } from 'services/notifications/records';
import { getPlatformService, type PlatformName, platformLabels } from 'services/platforms';
import type { StreamErrorRecord } from 'services/streaming/stream-error';
import { openExternal } from 'shell/client/external';
import { mayLoseChanges } from 'views/root/close-window';
import { Services } from 'views/services';
import { Translate } from 'views/shared/Translate';
import { useGoLiveSettings } from './go-live-settings-module';
import { MessageLayout } from './MessageLayout';
import { TextLink } from './platforms/TextLink';

interface ErrorProps {
  error: StreamErrorRecord;
}

interface PlatformProps {
  platform: PlatformName;
}

/** These answer so when their login is no good any more. */
const lostLogin = { platforms: ['twitch', 'trovo', 'tiktok'], statuses: [401, 500] };

const closeWindow = () => Services.WindowsService.actions.closeChildWindow();

const warn = (message: string) =>
  Services.NotificationsService.actions.push({
    type: ENotificationType.WARNING,
    lifeTime: 5000,
    message,
  });

export function navigatePlatformMerge(platform: PlatformName) {
  Services.NavigationService.actions.navigate('PlatformMerge', { platform });
  closeWindow();
}

export function RemergeError({ platform }: PlatformProps) {
  const settings = useGoLiveSettings();
  const isPrimary = settings.isPrimaryPlatform(platform);
  const names = { platform: settings.getPlatformDisplayName(platform) };

  async function unlink() {
    if (platform === 'tiktok') openExternal(getPlatformService(platform).mergeUrl);
    else if (isPrimary) {
      if (!(await mayLoseChanges())) return;
      closeWindow();
      Services.UserService.actions.showLogin();
    } else navigatePlatformMerge(platform);
  }

  return (
    <MessageLayout type="info" message={$t('Failed to update %{platform} account', names)}>
      <p>
        {platform === 'twitch' && isPrimary
          ? $t(
              'Failed to update %{platform} account. Please relogin to your %{platform} account.',
              names,
            )
          : $t(
              'Failed to update %{platform} account. Please unlink and reconnect your %{platform} account.',
              names,
            )}
      </p>
      <TextLink onClick={unlink}>{$t('Unlink here')}</TextLink>
    </MessageLayout>
  );
}

export function PlatformRequestError(props: ErrorProps & PlatformProps & { message?: string }) {
  const { error, platform, message } = props;
  const settings = useGoLiveSettings();
  if (lostLogin.platforms.includes(platform) && lostLogin.statuses.includes(error.status ?? 0)) {
    return <RemergeError platform={platform} />;
  }
  const platformName = settings.getPlatformDisplayName(platform);

  function justGoLive() {
    if (settings.isStreaming) return closeWindow();
    settings.clicks.apply();
    Services.StreamingService.actions.goLive();
  }

  return (
    <MessageLayout
      error={error}
      message={message ?? $t('Failed to fetch settings from %{platformName}', { platformName })}
    >
      <p>
        <Translate message={$t('prepopulateStreamSettingsError')}>
          <TextLink slot="fetchAgainLink" onClick={() => settings.fetchAgain()} />
          <TextLink slot="justGoLiveLink" onClick={justGoLive} />
        </Translate>
      </p>
    </MessageLayout>
  );
}

export function SettingsUpdateError({ error, platform }: ErrorProps & PlatformProps) {
  const settings = useGoLiveSettings();
  const { actions } = Services.StreamingService;
  const platformName = settings.getPlatformDisplayName(platform);
  const message = $t('Failed to update settings for %{platformName}', { platformName });
  if (settings.leftOut.includes(platform)) {
    const advice = $t(
      "This stream doesn't reach %{platformName}. To stream there too, end it and go live again.",
      { platformName },
    );
    return (
      <MessageLayout error={error} message={message}>
        <p>{advice}</p>
      </MessageLayout>
    );
  }

  function tryAgain() {
    const attempted = settings.info.settings ?? settings.record;
    if (settings.isUpdateMode || settings.isStreaming) void settings.sendUpdate(attempted, true);
    else actions.goLive(attempted);
  }

  function skipSettingsUpdateAndGoLive() {
    if (settings.isStreaming) closeWindow();
    // A start that is refused leaves the error where it is.
    else actions.return.finishStartStreaming().then(closeWindow, () => {});
  }

  return (
    <MessageLayout error={error} message={message}>
      <p>
        <Translate message={$t('updateStreamSettingsError')}>
          <TextLink slot="tryAgainLink" onClick={tryAgain} />
          <TextLink slot="justGoLiveLink" onClick={skipSettingsUpdateAndGoLive} />
        </Translate>
      </p>
    </MessageLayout>
  );
}

export function MultistreamError({ error }: ErrorProps) {
  const settings = useGoLiveSettings();
  const { details } = error;

  useEffect(() => {
    const heading = $t('Multistream Error');
    const { lastNotification } = Services.NotificationsService.views;
    if (!lastNotification?.message.startsWith(heading)) warn(`${heading}: ${details}`);
  }, [details]);

  function bypass() {
    const failed = settings.enabledPlatforms.filter(name => settings.checklist[name] === 'failed');
    for (const platform of failed) {
      settings.updatePlatform(platform, { enabled: false });
      warn(
        $t('%{platform} Setup Error: Toggling off %{platform} to bypass and go live.', {
          platform: platformLabels(platform),
        }),
      );
    }
    void settings.goLive();
  }

  const issues =
    details ||
    $t(
      'One of destinations might have incomplete permissions. Reconnect the destinations in settings and try again.',
    );
  return (
    <MessageLayout
      error={error}
      message={$t(
        'Please try again. If the issue persists, you can stream directly to a single platform instead or click the button below to bypass and go live.',
      )}
      hasButton
    >
      {$t('Issues')}:
      <ul>
        {[...new Set(issues.split('\n'))].map(issue => (
          <li key={issue}>{issue}</li>
        ))}
      </ul>
      <Button type="primary" danger onClick={bypass}>
        {$t('Bypass and Go Live')}
      </Button>
    </MessageLayout>
  );
}

export function KickStreamKeySteps({ error }: ErrorProps) {
  const address = getAddress('kickDashboard', '/channel/stream');
  const link = () => <TextLink onClick={() => openExternal(address)}>{address}</TextLink>;
  return (
    <MessageLayout type="info" error={error}>
      <p>
        {$t(
          'Permissions to generate stream key for Kick are missing. In order to go live on Kick, you must first generate a stream key on Kick to be available for Quillmarch Rirevur. Please follow these steps:',
        )}
      </p>
      <ol>
        <li>{$t('Login to Kick')}</li>
        <li>
          <Translate message={$t('Go to: <link></link>')} renderSlots={{ link }} />
        </li>
        <li>{$t('Click on the "eye" icon to see your stream key')}</li>
        <li>{$t('Put in 2FA')}</li>
      </ol>
      <p>
        {$t(
          'After 2FA, the stream key has been generated and will be available for Quillmarch Rirevur for that channel. You should now be able to go live on Kick.',
        )}
      </p>
    </MessageLayout>
  );
}
