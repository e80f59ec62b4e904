/*
 * Draws the window in which a source, widget or app is found, inspected and added. The component
 * at the end creates one controller and hands it down by context. The modal reads the offer from
 * it, keeps just the tab and the search text as its own state, and leaves the inspected candidate
 * to the controller's store. Changing tabs and typing both go through `look`, while the OK button
 * and Enter in the search field both end in `selectInspectedSource`.
 */
import { Input } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Tabs } from 'views/shared/Tabs';
import {
  SourceShowcaseController,
  SourceShowcaseControllerCtx,
  useIsInspected,
  useSourceShowcaseSettings,
} from './controller';
import { SideBar } from './SideBar';
import { SourceGrid } from './SourceGrid';
import styles from './SourceShowcase.module.css';
import { findBest, getSections, type Tab } from './sections';

function SourcesShowcaseModal() {
  const { getOffer, inspectSource, selectInspectedSource } = useSourceShowcaseSettings();
  const offer = useStoreState(getOffer);
  const [tab, setTab] = useState<Tab>('all');
  const [searchText, setSearchText] = useState('');
  // Looked up in the whole offer rather than in the current tab, so a choice survives a change of
  // tab while there is no search text. Undefined when the inspected key isn't offered, which
  // disables the button and hides the side bar.
  const inspected = [...offer.sources, ...(offer.widgets ?? []), ...offer.apps].find(
    useIsInspected(),
  );

  /** What a search finds first is chosen; what it hides no longer is. */
  function look(nextTab: Tab, nextText: string) {
    setTab(nextTab);
    setSearchText(nextText);
    const searched = nextText.trim();
    // Without text the earlier choice stands. Apps are left out because their tab isn't searched.
    if (searched && nextTab !== 'apps')
      inspectSource(findBest(offer, nextTab, searched)?.key ?? '');
  }

  // Null widgets keep their tab, because the length is then undefined and not 0, and the tab can
  // ask the user to log in. An empty list removes it.
  const tabs = [
    { key: 'all', label: $t('All Sources') },
    { key: 'general', label: $t('Media Categories') },
    ...(offer.widgets?.length === 0 ? [] : [{ key: 'widgets', label: $t('Widgets') }]),
    ...(offer.apps.length > 0 ? [{ key: 'apps', label: $t('Apps') }] : []),
  ];

  return (
    <ModalLayout
      onOk={selectInspectedSource}
      okText={$t('Add Source')}
      okDisabled={!inspected}
      bodyStyle={{ display: 'flex', padding: 0 }}
    >
      <div className={styles.main}>
        <div className={styles.header}>
          <Tabs
            tabs={tabs}
            value={tab}
            onChange={key => look(key as Tab, searchText)}
            className={styles.tabs}
          />
          {tab !== 'apps' && (
            <Input
              type="search"
              className={styles.search}
              aria-label={$t('Search...')}
              placeholder={$t('Search...')}
              prefix={<i className="icon-search" />}
              allowClear
              autoFocus
              value={searchText}
              onChange={({ target }) => look(tab, target.value)}
              onPressEnter={selectInspectedSource}
            />
          )}
        </div>
        <SourceGrid tab={tab} sections={getSections(offer, tab, searchText.trim())} />
      </div>
      {inspected && <SideBar candidate={inspected} />}
    </ModalLayout>
  );
}

/** Where the user chooses what to add to the scene. */
export default function SourcesShowcase() {
  // The initializer runs once per mount. A controller built in the body would be new at each
  // render and forget what is inspected.
  const [controller] = useState(() => new SourceShowcaseController());
  return (
    <SourceShowcaseControllerCtx value={controller}>
      <SourcesShowcaseModal />
    </SourceShowcaseControllerCtx>
  );
}
