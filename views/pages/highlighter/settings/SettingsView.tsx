import { Button } from 'antd';
import { EHighlighterView } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { $i } from 'services/utils';
import { Services } from 'views/services';
import { SwitchInput } from 'views/shared/inputs';
import { Scrollable } from 'views/shared/Scrollable';
import { SupportedGames } from '../games/SupportedGames';
import { useDetector } from '../streams/detection';
import type { EmitSetView } from '../view-request';
import { ManualSteps } from './ManualSteps';
import styles from './SettingsView.module.css';

function AiCard({ showStreams }: { showStreams: () => void }) {
  const { HighlighterService } = Services;
  const { isOn, isInstalled } = useDetector();
  return (
    <section className={styles.aiCard}>
      <header>
        <h2>
          <i className="icon-highlighter" aria-hidden />
          {$t('AI Highlighter')}
          <span className={styles.tag}>{$t('Beta')}</span>
        </h2>
        <SupportedGames gamesVisible={6} emitClick={isInstalled ? showStreams : undefined} />
      </header>
      <p>
        {$t(
          'Automatically capture the best moments from your livestream and turn them into a highlight video.',
        )}{' '}
        {isInstalled &&
          $t(
            'The AI Highlighter App can be managed in the Apps Manager tab or in Settings > Installed apps.',
          )}
      </p>
      <div>
        {isInstalled ? (
          <SwitchInput
            nowrap
            size="middle"
            name="useAiHighlighter"
            aria-label={$t('AI Highlighter')}
            value={isOn}
            onChange={() => HighlighterService.actions.toggleAiHighlighter()}
          />
        ) : (
          <Button
            type="primary"
            onClick={() => HighlighterService.actions.installAiHighlighter(true, 'Highlighter-tab')}
          >
            {$t('Install AI Highlighter App')}
          </Button>
        )}
      </div>
      <span className={styles.recommended}>{$t('Recommended')}</span>
    </section>
  );
}

/** Where the highlighter begins: the two ways of getting clips. */
export function SettingsView({ emitSetView }: { emitSetView: EmitSetView }) {
  const { isOffered } = useDetector();
  const hasAi = Services.HighlighterService.aiHighlighterFeatureEnabled && isOffered;
  const showStreams = () => emitSetView({ view: EHighlighterView.STREAM });
  return (
    <div className={styles.page}>
      <header className={styles.header}>
        <div>
          <h1>{$t('Highlighter')}</h1>
          <p>
            {Services.UserService.views.hasNoService
              ? $t(
                  'The highlighter allows you to clip the best moments from your livestream and edit them together into an exciting highlight video.',
                )
              : $t(
                  'The highlighter allows you to clip the best moments from your livestream and edit them together into an exciting highlight video you can upload directly to YouTube.',
                )}
          </p>
        </div>
        {hasAi && (
          <Button type="primary" onClick={showStreams}>
            {$t('Stream Highlights')}
          </Button>
        )}
        <Button onClick={() => emitSetView({ view: EHighlighterView.CLIPS })}>
          {$t('All Clips')}
        </Button>
      </header>
      <Scrollable className={styles.body}>
        <div className={styles.panel}>
          <div className={styles.cards}>
            {hasAi && <AiCard showStreams={showStreams} />}
            <section className={styles.manualCard}>
              <h2>
                {hasAi
                  ? $t('Or, use the built-in manual highlighter')
                  : $t('Built-in manual highlighter')}
              </h2>
              <p>
                {$t(
                  'Manually capture the best moments from your livestream with a hotkey command, and automatically turn them into a highlight video.',
                )}
              </p>
              <ManualSteps />
            </section>
          </div>
          <img className={styles.picture} src={$i('images/highlighter/reels.png')} alt="" />
        </div>
      </Scrollable>
    </div>
  );
}
