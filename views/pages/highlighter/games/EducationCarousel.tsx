import '@fontsource/luckiest-guy/latin-400.css';
import { Carousel } from 'antd';
import cx from 'classnames';
import type { ReactNode } from 'react';
import { EGame } from 'services/highlighter/games';
import { getAddress, hasHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { $i } from 'services/utils';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import styles from './EducationCarousel.module.css';

const CorrectThumb = () => (
  <i className={cx('icon-thumbs-up', styles.thumb)} role="img" aria-label={$t('Correct')} />
);

const FalseThumb = () => (
  <i className={cx('icon-thumbs-down', styles.thumb)} role="img" aria-label={$t('Wrong')} />
);

const IssueText = ({ text }: { text: string }) => <span className={styles.issue}>{text}</span>;

function Panel(props: { headline: string; text: string; extra?: ReactNode; children: ReactNode }) {
  return (
    <section className={styles.panel}>
      <header>
        <h3>{props.headline}</h3>
        {props.text} {props.extra}
      </header>
      <div className={styles.examples}>{props.children}</div>
    </section>
  );
}

const WrongLayout = ({ picture, text }: { picture: string; text: string }) => (
  <div className={cx(styles.layout, styles.wrong)}>
    <img src={picture} alt="" />
    <IssueText text={text} />
    <FalseThumb />
  </div>
);

const Overlay = () => (
  <Panel
    headline={$t('Game and map visibility')}
    text={$t('Map must be visible and game must be fullscreen')}
  >
    <div className={cx(styles.layout, styles.correct)}>
      <img src={$i('images/highlighter/layout-correct.png')} alt="" />
      <CorrectThumb />
    </div>
    <div className={styles.mistakes}>
      <Carousel autoplay autoplaySpeed={3000} dots={false}>
        <WrongLayout
          picture={$i('images/highlighter/layout-map-covered.png')}
          text={$t('Map not visible')}
        />
        <WrongLayout
          picture={$i('images/highlighter/layout-windowed.png')}
          text={$t('Game not fullscreen')}
        />
      </Carousel>
    </div>
  </Panel>
);

const SupportedGameModes = () => (
  <Panel
    headline={$t('Supported game modes')}
    text={$t(
      'Right now we only support the following game modes: Battle Royale, Zero Build, Reload, OG',
    )}
  >
    {Object.entries({
      'Battle Royale': $i('images/highlighter/mode-battle-royale.png'),
      'Zero Build': $i('images/highlighter/mode-zero-build.png'),
      Reload: $i('images/highlighter/mode-reload.png'),
      OG: $i('images/highlighter/mode-og.png'),
    }).map(([mode, picture]) => (
      <figure key={mode} className={styles.mode} style={{ backgroundImage: `url("${picture}")` }}>
        {mode}
      </figure>
    ))}
  </Panel>
);

const openLanguageHelp = () => openExternal(getAddress('helpCenter', '/hc/articles/game-language'));

const Language = ({ wrongLanguage }: { wrongLanguage: string }) => (
  <Panel
    headline={$t('Game language must be English')}
    text={$t('Ai Highlighter only works, if the game language is set to english.')}
    extra={
      hasHost('helpCenter') && (
        <button type="button" className="link" onClick={openLanguageHelp}>
          {$t('How to change the game language?')}
        </button>
      )
    }
  >
    <div className={cx(styles.language, styles.correct)}>
      <span>English</span>
      <CorrectThumb />
    </div>
    <div className={cx(styles.language, styles.wrong)}>
      <span>{wrongLanguage}</span>
      <FalseThumb />
    </div>
  </Panel>
);

/** What a recording needs for the detector to find something in it. */
export function EducationCarousel({ game }: { game: string }) {
  const { locale, localeList } = Services.I18nService.state;
  const language = localeList.find(({ value }) => value === locale)?.label ?? 'German';
  return (
    <div className={styles.carousel}>
      <Carousel arrows>
        <Overlay />
        {game.toLowerCase() === EGame.FORTNITE && <SupportedGameModes />}
        {locale !== 'en-US' && <Language wrongLanguage={language} />}
      </Carousel>
    </div>
  );
}
