import { Button } from 'antd';
import cx from 'classnames';
import { useState } from 'react';
import { type GameConfig, getConfigByGame, isGameSupported } from 'services/highlighter/games';
import { $t } from 'services/i18n';
import { $i } from 'services/utils';
import {
  ExampleReels,
  Glow,
  getGameColors,
  hasExampleReels,
} from 'views/pages/highlighter/games/ExampleReels';
import { GameMedia } from 'views/pages/highlighter/games/GameMedia';
import { useDetector } from 'views/pages/highlighter/streams/detection';
import { Services } from 'views/services';
import { InputWrapper, SwitchInput } from 'views/shared/inputs';
import styles from './AiHighlighterToggle.module.css';

const Requirements = ({ gameModes }: GameConfig) => (
  <ul className={styles.requirements}>
    <li>⚠️ {$t('Game language must be English')}</li>
    <li>⚠️ {$t('Game must be fullscreen')}</li>
    <li>
      ⚠️ {$t('Game mode must be supported')} {gameModes && <small>({gameModes})</small>}
    </li>
  </ul>
);

function Examples({ config }: { config: GameConfig }) {
  if (hasExampleReels(config)) return <ExampleReels game={config} size="small" />;
  return <img className={styles.picture} src={$i('images/highlighter/reels.png')} alt="" />;
}

function Card({ game, config }: { game: string; config: GameConfig }) {
  const { HighlighterService } = Services;
  const { isOn, isInstalled } = useDetector();
  const [isExpanded, setExpanded] = useState(true);
  const fold = { 'aria-expanded': isExpanded, onClick: () => setExpanded(!isExpanded) };
  const install = () =>
    HighlighterService.actions.installAiHighlighter(false, 'Go-live-flow', game);

  return (
    <section
      className={cx(styles.card, { [styles.expanded]: isExpanded })}
      style={getGameColors(config)}
    >
      <Glow className={styles.glow} />
      {isExpanded && (
        <div className={styles.details}>
          {config.importModalConfig && (
            <GameMedia
              src={config.importModalConfig.artwork}
              label={config.label}
              className={styles.artwork}
            />
          )}
          {isOn ? <Requirements {...config} /> : <Examples config={config} />}
        </div>
      )}
      <header>
        <div>
          <button type="button" className={styles.headline} {...fold}>
            {$t('Get stream highlights!')}
          </button>
          {isInstalled ? (
            <SwitchInput
              nowrap
              aria-label={$t('AI Highlighter')}
              value={isOn}
              onChange={() => HighlighterService.actions.toggleAiHighlighter()}
            />
          ) : (
            <Button type="primary" size="small" onClick={install}>
              {$t('Install AI Highlighter')}
            </Button>
          )}
          <button type="button" className={styles.arrow} aria-label={$t('Show details')} {...fold}>
            <i className="icon-down" aria-hidden />
          </button>
        </div>
        <div>
          {$t('Auto-generate game highlight reels of your stream')}
          <span className={styles.beta}>{$t('Beta')}</span>
        </div>
      </header>
    </section>
  );
}

/** Offers the detector where it knows the game. Each game's card begins expanded. */
export function AiHighlighterToggle({ game }: { game?: string }) {
  const { isOffered } = useDetector();
  const config = getConfigByGame(isGameSupported(game) || undefined);
  if (!game || !config || !isOffered) return null;
  return (
    <InputWrapper>
      <Card key={config.name} game={game} config={config} />
    </InputWrapper>
  );
}
