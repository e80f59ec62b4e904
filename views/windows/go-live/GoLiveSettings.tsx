import { Alert } from 'antd';
import { $t } from 'services/i18n';
import { readHost } from 'services/streaming/stream-info-view';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { AddDestinationButton } from 'views/shared/AddDestinationButton';
import { DualOutputToggle } from 'views/shared/DualOutputToggle';
import { Scrollable } from 'views/shared/Scrollable';
import { Spinner } from 'views/shared/Spinner';
import { DestinationSwitchers } from './DestinationSwitchers';
import styles from './GoLive.module.css';
import { GoLiveError } from './GoLiveError';
import { useGoLiveSettings } from './go-live-settings-module';
import { OptimizedProfileSwitcher } from './OptimizedProfileSwitcher';
import { PlatformSettings } from './PlatformSettings';
import { PrimaryChatSwitcher } from './PrimaryChatSwitcher';
import { Section } from './Section';
import { TwitterInput } from './TwitterInput';

const mostDestinations = 8;

function DestinationsColumn() {
  const settings = useGoLiveSettings();
  const { linkedPlatforms, customDestinations, isDualOutputMode } = settings;
  const canAddDestinations = linkedPlatforms.length + customDestinations.length < mostDestinations;
  const hasChoiceOfChat =
    settings.hasMultiplePlatforms || (isDualOutputMode && linkedPlatforms.length > 1);
  return (
    <div className={styles.leftColumn}>
      <Scrollable className={styles.destinations}>
        <DualOutputToggle
          className={styles.dualOutputToggle}
          onSwitch={settings.handOver}
          lightShadow
        />
        <DestinationSwitchers />
        {canAddDestinations && <AddDestinationButton />}
      </Scrollable>
      {hasChoiceOfChat && (
        <PrimaryChatSwitcher
          className={styles.primaryChat}
          enabledPlatforms={settings.enabledPlatforms}
          primaryChat={settings.primaryChat}
          onSetPrimaryChat={settings.setPrimaryChat}
        />
      )}
    </div>
  );
}

function ColorSpaceWarnings({ warnings }: { warnings: string }) {
  return <Alert type="warning" title={warnings} className={styles.warning} showIcon closable />;
}

/** Else the form of Twitch would say that the stream goes there. */
function OwnTargetNote() {
  const target = useStoreState(() => {
    const { streamType, server, service } = Services.StreamSettingsService.views.settings;
    return streamType === 'rtmp_custom' ? readHost(server) : service;
  });
  const note = target
    ? $t(
        'This stream goes to %{target}, as your stream settings say. Here you change what your channel on Twitch shows.',
        { target },
      )
    : $t('The address in your stream settings names no server. Please correct it there first.');
  return (
    <Alert type={target ? 'info' : 'warning'} title={note} className={styles.warning} showIcon />
  );
}

function Extras() {
  const { isAdvancedMode, showTweet, canUseOptimizedProfile } = useGoLiveSettings().extend(
    settings => ({
      get showTweet() {
        return !settings.isPrimaryPlatform('twitter');
      },
      get canUseOptimizedProfile() {
        const { state } = Services.VideoEncodingOptimizationService;
        const isOffered = state.canSeeOptimizedProfile || state.useOptimizedProfile;
        return isOffered && !settings.isDualOutputMode;
      },
    }),
  );
  if (!showTweet && !canUseOptimizedProfile) return null;
  return (
    <Section title={$t('Extras')} isSimpleMode={!isAdvancedMode}>
      {showTweet && <TwitterInput />}
      {canUseOptimizedProfile && <OptimizedProfileSwitcher />}
    </Section>
  );
}

/** The destinations on the left, what is said about the stream on the right. */
export function GoLiveSettings() {
  const settings = useGoLiveSettings();
  const { isLoading, error, recommendedColorSpaceWarnings: warnings } = settings;
  const goesElsewhere =
    settings.hasOwnTarget && !settings.isDualOutputMode && settings.enabledPlatforms.length > 0;
  return (
    <div className={styles.settingsRow}>
      {(settings.isDualOutputMode || !settings.hasOwnTarget) && <DestinationsColumn />}
      <div className={styles.rightColumn}>
        <Spinner visible={isLoading} />
        <Scrollable className={styles.scroll}>
          <div className={styles.settings}>
            <GoLiveError />
            {!error && !isLoading && (
              <>
                {goesElsewhere && <OwnTargetNote />}
                {warnings && <ColorSpaceWarnings warnings={warnings} />}
                <PlatformSettings />
                <Extras />
              </>
            )}
          </div>
        </Scrollable>
      </div>
    </div>
  );
}
