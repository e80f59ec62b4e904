import { Button } from 'antd';
import cx from 'classnames';
import type { CommunityReachEntry } from 'services/grow';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import PlatformLogo from 'views/shared/PlatformLogo';
import styles from './Grow.module.css';
import { withAccount } from './with-account';

const names = { twitch: 'Twitch', facebook: 'Facebook', youtube: 'YouTube', trovo: 'Trovo' };

const addUp = (entries: CommunityReachEntry[]) =>
  entries.reduce((sum, { followers = 0 }) => sum + followers, 0);

function readCommunity() {
  const platforms = Services.GrowService.views.platformsToMap;
  const enabled = platforms.filter(({ icon }) =>
    Services.StreamingService.views.checkEnabled(icon),
  );
  return { platforms, totalFollowing: addUp(platforms), reachableFollowing: addUp(enabled) };
}

/** One more platform is linked to an account. */
const connect = (platform: CommunityReachEntry['icon']) =>
  withAccount(() => Services.NavigationService.actions.navigate('PlatformMerge', { platform }));

const PlatformCard = ({ icon: platform, followers }: CommunityReachEntry) => (
  <article className={cx(styles.card, styles.platform)} aria-label={names[platform]}>
    <header className={styles.cardHeader}>
      <PlatformLogo platform={platform} size="small" />
      <strong>{names[platform]}</strong>
    </header>
    {followers === undefined ? (
      <Button onClick={() => connect(platform)}>{$t('Connect')}</Button>
    ) : (
      $t('%{followers} followers', { followers })
    )}
  </article>
);

export function MyCommunity() {
  const { platforms, totalFollowing, reachableFollowing } = useStoreState(readCommunity);
  const percentage = Math.floor((100 * reachableFollowing) / totalFollowing) || $t('less than 1');
  return (
    <section>
      <h2>
        {$t('Community Reach: %{reachableFollowing}/%{totalFollowing} followers', {
          reachableFollowing,
          totalFollowing,
        })}
      </h2>
      <p>
        {totalFollowing === 0
          ? $t(
              'You do not currently have any followers. Multistreaming to multiple platforms is a great way to increase followers.',
            )
          : $t(
              'You can reach %{percentage}% of your community across all platforms. Multistream to more platforms to increase this number',
              { percentage },
            )}
      </p>
      <div className={styles.row}>
        {platforms.map(entry => (
          <PlatformCard key={entry.icon} {...entry} />
        ))}
      </div>
    </section>
  );
}
