import { Button, Tooltip } from 'antd';
import cx from 'classnames';
import { $t } from 'services/i18n';
import { getPlatformService, type PlatformName } from 'services/platforms';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ConnectButton } from 'views/shared/ConnectButton';
import PlatformLogo from 'views/shared/PlatformLogo';
import { isAuthBusy } from 'views/shared/platform-auth';
import { useModule } from 'views/store';
import { InstagramEditStreamInfo } from 'views/windows/go-live/platforms/InstagramEditStreamInfo';
import styles from './Stream.module.css';
import { StreamSettingsModule } from './stream-settings-module';

function InstagramFields() {
  const { InstagramService } = Services;
  const settings = useStoreState(() => ({ ...InstagramService.state.settings }));

  // The other field's last edit may still be on its way back: only what has changed is sent.
  function save(entry: typeof settings) {
    const changes = Object.entries(entry).filter(
      ([field, value]) => value !== settings[field as keyof typeof settings],
    );
    InstagramService.actions.updateSettings(Object.fromEntries(changes));
  }

  return (
    <div className={styles.extraFieldsSection}>
      <InstagramEditStreamInfo value={settings} onChange={save} isStreamSettingsWindow />
    </div>
  );
}

/** The row in which a platform is linked or unlinked. */
export function Platform({ platform }: { platform: PlatformName }) {
  const { StreamingService, UserService } = Services;
  const { canEditSettings, platformMergeInline, platformUnlink } = useModule(StreamSettingsModule);
  const { isLinked, isPrimary, username, isBusy } = useStoreState(() => ({
    isLinked: StreamingService.views.isPlatformLinked(platform),
    isPrimary: StreamingService.views.isPrimaryPlatform(platform),
    username: UserService.views.platforms?.[platform]?.username,
    isBusy: isAuthBusy(),
  }));
  const { displayName } = getPlatformService(platform);
  const isInstagram = platform === 'instagram';

  return (
    <section className={cx('section', styles.destination)} aria-label={displayName}>
      <div className={styles.row}>
        <PlatformLogo platform={platform} className={styles.platformLogo} />
        <div className={styles.text}>
          <b>{displayName}</b>
          {!isLinked && <div className={styles.unlinked}>{$t('unlinked')}</div>}
          {isLinked && !isInstagram && <div>{username}</div>}
        </div>
        {!isLinked && canEditSettings && (
          <ConnectButton
            platform={platform}
            disabled={isBusy}
            onClick={() => platformMergeInline(platform)}
          />
        )}
        {isLinked && !isPrimary && canEditSettings && (
          <Button type="primary" danger onClick={() => platformUnlink(platform)}>
            {$t('Unlink')}
          </Button>
        )}
        {isPrimary && (
          <Tooltip
            placement="left"
            title={$t(
              'You cannot unlink the platform you used to sign in to Quillmarch Rirevur. If you want to unlink this platform, please sign in with a different platform.',
            )}
          >
            <Button type="primary" disabled>
              {$t('Logged in')}
            </Button>
          </Tooltip>
        )}
      </div>
      {isInstagram && isLinked && <InstagramFields />}
    </section>
  );
}
