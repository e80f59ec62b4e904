import { useState } from 'react';
import { $t } from 'services/i18n';
import { Tabs } from 'views/shared/Tabs';
import type { CodeKind } from '../../common/custom-code';
import { useWidgetSettings } from '../widget-settings';
import { CodeEditor } from './CodeEditor';
import { CustomFieldsEditor } from './CustomFieldsEditor';
import styles from './code.module.css';
import type { CodePlaces } from './code-places';

/** The inputs begin anew with each owner, so that no undo brings another's code. */
export function CodeArea({ places, owner }: { places: CodePlaces; owner?: string }) {
  const { apiSettings, read } = useWidgetSettings();
  const [currentCodeTab, updateCodeTab] = useState<CodeKind>('html');
  if (!read(...places.enabled)) {
    return (
      <div className={styles.area}>
        <p className={styles.note}>
          {$t('Enable custom code to write your own HTML, CSS and JS.')}
        </p>
      </div>
    );
  }
  const codeTabs = [
    { key: 'html', label: $t('HTML') },
    { key: 'css', label: $t('CSS') },
    { key: 'js', label: $t('JS') },
    ...(apiSettings.customFieldsAllowed ? [{ key: 'json', label: $t('Custom Fields') }] : []),
  ];
  return (
    <div className={styles.area}>
      <Tabs
        tabs={codeTabs}
        value={currentCodeTab}
        onChange={key => updateCodeTab(key as CodeKind)}
      />
      {currentCodeTab === 'json' ? (
        <CustomFieldsEditor key={owner} path={places.json} />
      ) : (
        <CodeEditor key={owner} lang={currentCodeTab} path={places[currentCodeTab]} />
      )}
    </div>
  );
}
