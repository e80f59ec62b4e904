/*
 * Lays out the window that the screens fill: source properties and test button on top, then the
 * tabs, the preview, and either the code area or the sidebar. Screens pass in their sections and
 * the places of their code, while the settings come from the shared module. The tab is local
 * state, but what is drawn also depends on whether code can be edited at the moment. Waiting edits
 * are sent on a change of tab or selection and before a test.
 */
import cx from 'classnames';
import { type ReactNode, useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import TestWidgets from 'views/root/footer/TestWidgets';
import { Services } from 'views/services';
import { SwitchInput } from 'views/shared/inputs';
import { LoadingBars } from 'views/shared/LoadingBars';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import { Tabs } from 'views/shared/Tabs';
import { PreviewCopy } from '../common/PreviewCopy';
import { SourcePropertiesForm } from '../common/SourcePropertiesForm';
import { CodeArea } from './code/CodeArea';
import { type CodePlaces, widgetCode } from './code/code-places';
import styles from './editor.module.css';
import { type Section, Sidebar, topProperties } from './Sidebar';
import { useWidgetSettings } from './widget-settings';

interface WidgetEditorProps {
  /** The first is chosen at the start, and whenever `selectedAlert` changes. */
  navItems: Section[];
  /** Sections that are always in sight. */
  slots?: Section[];
  leftbar?: ReactNode;
  /** Stands in the top row. */
  banner?: ReactNode;
  /**
   * It is the key of the sidebar, so a new value mounts the sidebar anew and drops the section
   * chosen there. `selectedId` alone renews just the form and keeps the section.
   */
  selectedAlert?: string;
  selectedId?: string;
  /** Null while what is selected has no code. */
  code?: CodePlaces | null;
}

function Preview() {
  const { sourceId } = useWidgetSettings();
  // The preview source is looked up at the click and not while drawing, so the id is the current
  // one. Without a preview source the click does nothing.
  function createProjector() {
    const { previewSourceId } = Services.WidgetsService.state.widgetSources[sourceId];
    if (previewSourceId) Services.ProjectorService.actions.createProjector(0, previewSourceId);
  }
  const title = $t('Open in a projector');
  return (
    <button type="button" className={styles.display} title={title} onClick={createProjector}>
      <PreviewCopy sourceId={sourceId} />
    </button>
  );
}

/** The frame of every screen of the full editor. */
export function WidgetEditor(props: WidgetEditorProps) {
  const { navItems, slots, leftbar, banner, selectedAlert, selectedId } = props;
  const { sourceId, apiSettings, isLoading, pendingRequests, read, write, flushSaves } =
    useWidgetSettings();
  // What the user asked for, not always what is shown. If the code goes away while this is "code",
  // the editor tab is drawn, and the code tab returns as soon as there is code again.
  const [currentTopTab, updateTopTab] = useState('editor');
  // The default applies to undefined alone: a screen that passes nothing gets the code of the
  // whole widget, while null stays null and takes the tab away.
  const { code: places = widgetCode } = props;
  // Falsy until the settings are loaded, and also where custom code is not allowed or the
  // selection has none. The tab, its switch and the code area all hang on this one value.
  const code = apiSettings.customCodeAllowed && !isLoading && places;
  const showsCode = code && currentTopTab === 'code';
  // `code` is tested first because there is no path to read without it.
  const customCodeIsEnabled = !!code && !!read(...code.enabled);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit leaves with its selection
  useEffect(() => void flushSaves(), [selectedId, currentTopTab]);

  const codeLabel = (
    <>
      {$t('HTML CSS')}
      <span className={cx(styles.dot, { [styles.lit]: customCodeIsEnabled })} />
    </>
  );
  const topTabs = [
    { key: 'editor', label: $t('Widget Editor') },
    ...(code ? [{ key: 'code', label: codeLabel }] : []),
  ];

  // The test button's flush sits in the capture phase, which runs before the click handlers inside
  // `TestWidgets`, so the edits are on their way before the test is asked for.
  return (
    <ModalLayout bodyStyle={{ display: 'flex', flexDirection: 'column', padding: '8px 16px 16px' }}>
      <div className={styles.topSettings}>
        <SourcePropertiesForm sourceId={sourceId} names={topProperties} layout="vertical" />
        {banner}
        {apiSettings.testers && (
          // The test is to show what was just changed.
          <div className={styles.testButton} onClickCapture={() => void flushSaves()}>
            <TestWidgets />
          </div>
        )}
      </div>
      <div
        className={cx(styles.box, { [styles.hasLeftbar]: leftbar, [styles.vertical]: showsCode })}
      >
        {leftbar && <Scrollable className={styles.leftbar}>{!isLoading && leftbar}</Scrollable>}
        <div className={styles.tabs}>
          <Tabs tabs={topTabs} value={showsCode ? 'code' : 'editor'} onChange={updateTopTab} />
          {showsCode && (
            <SwitchInput
              className={styles.codeSwitch}
              layout="horizontal"
              label={$t('Enable Custom Code')}
              value={customCodeIsEnabled}
              onChange={isOn => write(code.enabled, isOn, 0)}
            />
          )}
          {pendingRequests > 0 && (
            <span role="status" aria-label={$t('Saving')} className={styles.saving}>
              <LoadingBars width={14} />
            </span>
          )}
        </div>
        <Preview />
        {showsCode && <CodeArea places={code} owner={selectedId} />}
        <Sidebar key={selectedAlert} {...{ navItems, slots, selectedId }} hidden={showsCode} />
      </div>
    </ModalLayout>
  );
}
