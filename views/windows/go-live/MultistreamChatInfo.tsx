import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import { orderWindow } from 'shell/client/window';
import { ModalLayout } from 'views/shared/ModalLayout';
import PlatformLogo from 'views/shared/PlatformLogo';
import styles from './MultistreamChatInfo.module.css';

const getChats = (): { icon: PlatformName; name: string; read: boolean; write: boolean }[] => [
  { icon: 'youtube', name: $t('YouTube'), read: true, write: true },
  { icon: 'twitch', name: $t('Twitch'), read: true, write: true },
  { icon: 'facebook', name: $t('Facebook Pages'), read: true, write: true },
  { icon: 'facebook', name: $t('Facebook Profiles'), read: true, write: false },
  { icon: 'twitter', name: $t('X (Twitter)'), read: true, write: false },
  { icon: 'trovo', name: $t('Trovo'), read: true, write: false },
  { icon: 'instagram', name: $t('Instagram Live'), read: false, write: false },
  { icon: 'tiktok', name: $t('TikTok'), read: false, write: false },
  { icon: 'kick', name: $t('Kick'), read: true, write: false },
];

function Answer({ isYes }: { isYes: boolean }) {
  return (
    <td className={isYes ? styles.yes : styles.no}>
      <i
        role="img"
        aria-label={isYes ? $t('Yes') : $t('No')}
        className={isYes ? 'icon-check-mark' : 'icon-close'}
      />
    </td>
  );
}

/** Whose chats the multistream chat reads, and where it can post. */
export default function MultistreamChatInfo() {
  return (
    <ModalLayout onCancel={() => orderWindow('close')} scrollable>
      <table className={styles.table}>
        <thead>
          <tr>
            <th scope="col">{$t('Platform')}</th>
            <th scope="col">{$t('Read')}</th>
            <th scope="col">{$t('Post Comments')}</th>
          </tr>
        </thead>
        <tbody>
          {getChats().map(({ icon, name, read, write }) => (
            <tr key={name}>
              <th scope="row">
                <PlatformLogo platform={icon} size="small" className={styles.logo} />
                {name}
              </th>
              <Answer isYes={read} />
              <Answer isYes={write} />
            </tr>
          ))}
        </tbody>
      </table>
    </ModalLayout>
  );
}
