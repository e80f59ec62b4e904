import { Button } from 'antd';
import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { EPlatformCallResult } from 'services/platforms';
import { openExternal } from 'shell/client/external';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import PlatformLogo from 'views/shared/PlatformLogo';
import { Translate } from 'views/shared/Translate';
import { censorEmail } from './censor';
import styles from './Stream.module.css';

async function setUpQMID() {
  const result = await Services.UserService.actions.return.startQMMerge();
  if (result === EPlatformCallResult.Success) {
    Services.SettingsService.actions.showSettings('Stream');
  }
}

const openSecurityPage = (page: 'password' | 'tfa') =>
  openExternal(getAddress('identity', `/security/${page}?companyId=quillmarch`));

/** The user's identity with the maker, or the offer of one. */
export function QMIDBlock() {
  const { hasQMID, username } = useStoreState(() => ({
    hasQMID: Services.UserService.views.hasQMID,
    username: Services.UserService.views.auth?.qmid?.username,
  }));
  return (
    <section className="section" aria-label={$t('Quillmarch ID')}>
      <div className={styles.row}>
        <PlatformLogo platform="quillmarch" className={styles.platformLogo} />
        {hasQMID ? (
          <div className={styles.text}>
            Quillmarch <br />
            {username && <b>{censorEmail(username)}</b>}
          </div>
        ) : (
          <>
            <div className={styles.text}>
              <Translate message={$t('qmidConnectMessage')} />
            </div>
            <Button type="primary" onClick={setUpQMID}>
              {$t('Setup')}
            </Button>
          </>
        )}
      </div>
      {hasQMID && (
        <div className={styles.securityLinks}>
          <button type="button" className="link" onClick={() => openSecurityPage('password')}>
            {$t('Update Password')}
          </button>
          <button type="button" className="link" onClick={() => openSecurityPage('tfa')}>
            {$t('Update Two-factor Auth')}
          </button>
        </div>
      )}
    </section>
  );
}
