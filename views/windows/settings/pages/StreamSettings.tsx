import { Button } from 'antd';
import { $t } from 'services/i18n';
import { EStreamingState } from 'services/streaming';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ObsGenericSettingsForm } from '../ObsGenericSettingsForm';

function disableProtectedMode() {
  const { DualOutputService, StreamSettingsService } = Services;
  StreamSettingsService.actions.setSettings({ protectedModeEnabled: false });
  if (DualOutputService.views.dualOutputMode) {
    DualOutputService.actions.setDualOutputModeIfPossible(false, true);
  }
}

const enableProtectedMode = () =>
  Services.StreamSettingsService.actions.setSettings({
    protectedModeEnabled: true,
    key: '',
    streamType: 'rtmp_common',
  });

/** Where the stream goes. An account's platforms and destinations are not shown here yet. */
export function StreamSettings() {
  const { StreamingService, StreamSettingsService, UserService } = Services;
  const { isProtected, isLoggedIn, canEditSettings } = useStoreState(() => ({
    isProtected: StreamSettingsService.protectedModeEnabled,
    isLoggedIn: UserService.views.isLoggedIn,
    canEditSettings: StreamingService.state.streamingStatus === EStreamingState.Offline,
  }));
  return (
    <>
      {isProtected && canEditSettings && (
        <button type="button" className="link" onClick={disableProtectedMode}>
          {$t('Stream to custom ingest')}
        </button>
      )}
      {!canEditSettings && (
        <section className="section section--warning">
          {$t("You can not change these settings when you're live")}
        </section>
      )}
      {isLoggedIn && !isProtected && (
        <section className="section section--warning">
          <div>
            <b>{$t('Warning')}: </b>
            {$t(
              'Streaming to a custom ingest is advanced functionality. Some features may stop working as expected',
            )}
          </div>
          {canEditSettings && (
            <Button type="primary" danger style={{ marginTop: 16 }} onClick={enableProtectedMode}>
              {$t('Use recommended settings')}
            </Button>
          )}
        </section>
      )}
      {!isProtected && canEditSettings && <ObsGenericSettingsForm />}
    </>
  );
}
