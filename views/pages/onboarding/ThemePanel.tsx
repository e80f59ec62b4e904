import { Button } from 'antd';
import cx from 'classnames';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { getPreviews, getThumbnail, type OverlayTheme } from 'services/onboarding/themes';
import { openExternal } from 'shell/client/external';
import { isUrl } from 'util/requests';
import { Translate } from 'views/shared/Translate';
import { ThemePreview } from './ThemePreview';
import styles from './ThemeSelector.module.css';

const MAX_SIDEBAR_THEMES = 5;

interface ThemePanelProps {
  themes: OverlayTheme[];
  focused: OverlayTheme;
  onFocus(id: number): void;
  onInstall(): void;
}

function Designer({ name, website }: NonNullable<OverlayTheme['designer']>) {
  return (
    <Translate message={$t('by <designer>%{designerName}</designer>', { designerName: name })}>
      {website && isUrl(website) ? (
        <button
          slot="designer"
          type="button"
          className={cx('link', styles.designerLink)}
          onClick={() => openExternal(website)}
        />
      ) : (
        <b slot="designer" />
      )}
    </Translate>
  );
}

function Previews({ previews }: { previews: string[] }) {
  const [shown, setShown] = useState(0);
  return (
    <div className={styles.previewGrid}>
      <ThemePreview src={previews[shown]} className={styles.bigPreview} />
      {previews.map((src, place) => (
        <ThemePreview
          key={src}
          src={src}
          className={styles.preview}
          label={$t('Preview %{number}', { number: place + 1 })}
          isActive={place === shown}
          focusPreview={() => setShown(place)}
        />
      ))}
    </div>
  );
}

/** One theme with its previews, and the others beside it. */
export function ThemePanel({ themes, focused, onFocus, onInstall }: ThemePanelProps) {
  const others = themes.filter(theme => theme !== focused).slice(0, MAX_SIDEBAR_THEMES);
  const { designer } = focused;
  return (
    <div className={styles.container}>
      <section className={styles.themesSidebar} aria-label={$t('Other Themes')}>
        <h3>{$t('Other Themes')}</h3>
        {others.map((theme, place) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell keeps the keyboard's focus when its theme leaves
            key={place}
            type="button"
            className={styles.cell}
            onClick={() => onFocus(theme.id)}
          >
            {getThumbnail(theme) && <img src={getThumbnail(theme)} alt="" />}
            <span>{theme.name}</span>
          </button>
        ))}
      </section>
      <div>
        <div className={styles.detailHeader}>
          {designer && <img className={styles.designerLogo} src={designer.avatar} alt="" />}
          <div className={styles.themeDetails}>
            <h2>{focused.name}</h2>
            {designer && <Designer {...designer} />}
          </div>
          <Button type="primary" shape="round" size="large" onClick={onInstall}>
            {$t('Install')}
          </Button>
        </div>
        <Previews key={focused.id} previews={getPreviews(focused)} />
      </div>
    </div>
  );
}
