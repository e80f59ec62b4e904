import { useState } from 'react';
import type { SettingsCategory } from 'services/settings/categories';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import { AccountRow } from './AccountRow';
import { NavMenu } from './NavMenu';
import { pages } from './page-table';
import styles from './Settings.module.css';
import { SearchablePages } from './search/SearchablePages';
import { SearchBox } from './search/SearchBox';
import { useEscape } from './use-escape';
import { useFreshForms } from './use-fresh-forms';

const listCategories = () =>
  Services.SettingsService.getCategories().filter(category => category in pages);

const setCategoryName = (category: SettingsCategory) =>
  Services.NavigationService.actions.setSettingsNavigation(category);

/** Only this window: on a slow machine another can have taken its place since the click. */
const done = () => Services.WindowsService.actions.closeChildWindow('Settings');

/** The window of all settings. Its pages store each change themselves. */
export default function Settings() {
  const [categories] = useState(listCategories);
  const { currentSettingsTab } = useRealmObject(Services.NavigationService.state);
  const category = categories.includes(currentSettingsTab) ? currentSettingsTab : categories[0];
  const [searchStr, setSearchStr] = useState('');
  /** Null without a search, and until the pages are read. */
  const [searchResultPages, setSearchResultPages] = useState<SettingsCategory[] | null>(null);
  useFreshForms();
  useEscape(done);

  function showResults(found: SettingsCategory[] | null) {
    setSearchResultPages(found);
    if (found?.length && !found.includes(category)) setCategoryName(found[0]);
  }

  return (
    <ModalLayout onOk={done} hideCancel bodyStyle={{ display: 'flex', padding: 0 }}>
      <nav className={styles.navigation}>
        <SearchBox
          value={searchStr}
          onChange={setSearchStr}
          isInVain={searchResultPages?.length === 0}
        />
        <Scrollable className={styles.categories}>
          <NavMenu
            categories={categories}
            found={searchResultPages}
            value={category}
            onChange={setCategoryName}
          />
        </Scrollable>
        <AccountRow />
      </nav>
      <SearchablePages
        page={category}
        pages={categories}
        searchStr={searchStr.trim()}
        onSearchCompleted={showResults}
      />
    </ModalLayout>
  );
}
