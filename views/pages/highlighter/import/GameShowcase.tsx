import '@fontsource/luckiest-guy/latin-400.css';
import cx from 'classnames';
import { useEffect, useState } from 'react';
import type { GameConfig } from 'services/highlighter/games';
import { $t } from 'services/i18n';
import { ExampleReels, Glow } from '../games/ExampleReels';
import { GameMedia } from '../games/GameMedia';
import styles from './ImportStreamModal.module.css';

const fadeMilliseconds = 200;

/** What lies around the import's card, in the colours and pictures of the chosen game. */
export function GameShowcase({ game }: { game: GameConfig }) {
  const [pictured, setPictured] = useState(game);
  useEffect(() => {
    const timer = setTimeout(() => setPictured(game), fadeMilliseconds);
    return () => clearTimeout(timer);
  }, [game]);
  return (
    <>
      <GameMedia
        src={pictured.importModalConfig!.artwork}
        label={pictured.label}
        className={cx(styles.artwork, { [styles.leaving]: pictured !== game })}
      />
      <Glow className={styles.glow} />
      <div className={styles.promise}>
        <div className={styles.headlines}>
          <p>{$t('Turn your gameplay into epic highlight reels')}</p>
          <p>{$t('Dominate, showcase, inspire!')}</p>
        </div>
        <ExampleReels game={game} size="large" />
      </div>
    </>
  );
}
