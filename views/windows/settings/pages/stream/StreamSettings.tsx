import { App, Button } from 'antd';
import { useEffect } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { useModule } from 'views/store';
import { ObsGenericSettingsForm } from '../../ObsGenericSettingsForm';
import { CustomDestinationList } from './CustomDestinationList';
import { Platform } from './Platform';
import { QMIDBlock } from './QMIDBlock';
import styles from './Stream.module.css';
import { StreamSettingsModule } from './stream-settings-module';

/** Tells of what was linked or unlinked on the maker's web site. */
function useLinkMessages() {
  const { message } = App.useApp();
  useEffect(() => {
    const { UserService } = Services;
    const subscription = UserService.refreshedLinkedAccounts.subscribe(event => {
      const type = event.success ? 'success' : 'error';
      // One that took its place would have no more than the rest of its time.
      message.destroy();
      message.open({ type, content: event.message, duration: 6 });
    });
    // Such a message can be what the page was opened for.
    UserService.actions.announceLinksPage();
    return () => subscription.unsubscribe();
  }, [message]);
}

/** Where the stream goes: to the account's platforms and destinations, or to one server. */
export function StreamSettings() {
  const page = useModule(StreamSettingsModule);
  const { protectedModeEnabled, canEditSettings, needToShowWarning, platforms } = page;
  useLinkMessages();
  return (
    <div className={styles.section}>
      {protectedModeEnabled && (
        <>
          <h2>{$t('Quillmarch ID')}</h2>
          <QMIDBlock />
          <h2>{$t('Stream Destinations')}</h2>
          {platforms.map(platform => (
            <Platform key={platform} platform={platform} />
          ))}
          <CustomDestinationList />
          {canEditSettings && (
            <p>
              <button type="button" className="link" onClick={page.disableProtectedMode}>
                {$t('Stream to custom ingest')}
              </button>
            </p>
          )}
        </>
      )}
      {!canEditSettings && (
        <section className="section section--warning">
          {$t("You can not change these settings when you're live")}
        </section>
      )}
      {needToShowWarning && (
        <section className="section section--warning">
          <div>
            <b>{$t('Warning')}: </b>
            {$t(
              'Streaming to a custom ingest is advanced functionality. Some features may stop working as expected',
            )}
          </div>
          {canEditSettings && (
            <Button
              type="primary"
              danger
              style={{ marginTop: 16 }}
              onClick={page.enableProtectedMode}
            >
              {$t('Use recommended settings')}
            </Button>
          )}
        </section>
      )}
      {!protectedModeEnabled && canEditSettings && <ObsGenericSettingsForm />}
    </div>
  );
}
