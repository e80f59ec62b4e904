import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import type { SettingsCategory } from 'services/settings/categories';
import { PageFrame } from '../PageFrame';
import { markMatches } from './mark-matches';
import { PageScan } from './PageScan';
import { hasMatch } from './page-text';
import styles from './search.module.css';

interface SearchablePagesProps {
  /** The category that is shown. */
  page: SettingsCategory;
  pages: SettingsCategory[];
  searchStr: string;
  /** Gets the categories that have the text; null when the search is over. */
  onSearchCompleted: (found: SettingsCategory[] | null) => void;
}

/** Lives from the first key of a search to its end: the next one reads the pages anew. */
function Search({ pages, searchStr, onSearchCompleted }: Omit<SearchablePagesProps, 'page'>) {
  const [texts, setTexts] = useState<string[]>();
  const report = useEffectEvent(onSearchCompleted);
  useEffect(() => {
    if (texts) report(pages.filter((page, at) => hasMatch(`${$t(page)}${texts[at]}`, searchStr)));
  }, [pages, texts, searchStr]);
  useEffect(() => () => report(null), []);
  return !texts && <PageScan pages={pages} onRead={setTexts} />;
}

function ShownPage({ page, searchStr }: Pick<SearchablePagesProps, 'page' | 'searchStr'>) {
  const element = useRef<HTMLElement>(null);
  useEffect(() => (searchStr ? markMatches(element.current!, searchStr) : undefined), [searchStr]);
  return (
    <main ref={element} className={styles.shown} aria-label={$t(page)}>
      <PageFrame page={page} scanning={false} globalSearchStr={searchStr} />
    </main>
  );
}

/** Shows one page of the settings, and searches them all. */
export const SearchablePages = ({ page, ...search }: SearchablePagesProps) => (
  <>
    <ShownPage key={page} page={page} searchStr={search.searchStr} />
    {search.searchStr && <Search {...search} />}
  </>
);
