import cx from 'classnames';
import type { KeyboardEvent } from 'react';
import { Services } from 'views/services';
import type { Candidate } from './catalogue';
import { useIsInspected, useSourceShowcaseSettings } from './controller';
import styles from './SourceShowcase.module.css';

/** In these the texts are short enough for one line each. */
const terseLanguages = ['en', 'ko', 'zh'];

/** A click or the space bar shows what it is; a double click or Enter adds it. */
export function SourceTag({ candidate }: { candidate: Candidate }) {
  const { key, appId, appSourceId, icon, name, shortDesc } = candidate;
  const { inspectSource, selectInspectedSource } = useSourceShowcaseSettings();
  const isInspected = useIsInspected();
  const [language] = Services.I18nService.state.locale.split('-');
  const inspect = () => inspectSource(key, appId, appSourceId);

  function addOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter') return;
    inspect();
    selectInspectedSource();
  }

  return (
    <button
      type="button"
      className={cx(styles.tile, { [styles.oneLine]: terseLanguages.includes(language) })}
      aria-label={name}
      title={name}
      aria-pressed={isInspected(candidate)}
      onClick={inspect}
      onDoubleClick={selectInspectedSource}
      onKeyDown={addOnEnter}
    >
      <span>
        {icon && <i className={icon} />}
        {name}
      </span>
      {shortDesc && <span className={styles.shortDescription}>{shortDesc}</span>}
    </button>
  );
}
