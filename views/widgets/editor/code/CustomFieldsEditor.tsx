import { Button } from 'antd';
import { useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { isRecord } from 'util/records';
import { Form } from 'views/shared/inputs';
import { showMessageBox } from 'views/shared/modals';
import { Scrollable } from 'views/shared/Scrollable';
import { CustomFieldsForm } from '../../common/CustomFieldsForm';
import {
  type CustomFields,
  DEFAULT_CUSTOM_FIELDS,
  writeCustomFields,
} from '../../common/custom-code';
import { WidgetCodeInput } from '../../common/WidgetCodeInput';
import type { Path } from '../paths';
import { useWidgetSettings } from '../widget-settings';
import styles from './code.module.css';

const savePause = 1000;

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** It keeps the fields over a save that fails, so that the next change sends them again. */
export function CustomFieldsEditor({ path }: { path: Path }) {
  const { read, write } = useWidgetSettings();
  const stored = read(...path);
  const [customFields, setCustomFields] = useState(
    isRecord(stored) ? (stored as CustomFields) : null,
  );
  // Several inputs can hand in their waiting edits at once, when they go.
  const latest = useRef(customFields);
  /** Null while the inputs are shown. */
  const [jsonText, setJsonText] = useState<string | null>(null);

  function save(fields: CustomFields | null) {
    latest.current = fields;
    setCustomFields(fields);
    setJsonText(null);
    write(path, fields, savePause);
  }

  function setValue(name: string, value: unknown) {
    const fields = latest.current;
    if (!fields?.[name]) return;
    latest.current = { ...fields, [name]: { ...fields[name], value } };
    setCustomFields(latest.current);
    write(path, latest.current, savePause);
  }

  function apply(text: string) {
    const fields = parse(text);
    if (fields === null || isRecord(fields)) save(fields as CustomFields | null);
    else void showMessageBox({ type: 'error', title: $t('Error'), message: $t('Invalid JSON') });
  }

  if (jsonText !== null) {
    return (
      <>
        <div className={styles.toolbar}>
          <Button size="small" type="primary" onClick={() => apply(jsonText)}>
            {$t('Apply')}
          </Button>
          <Button size="small" onClick={() => setJsonText(null)}>
            {$t('Cancel')}
          </Button>
        </div>
        <WidgetCodeInput lang="json" value={jsonText} onChange={setJsonText} />
      </>
    );
  }
  return (
    <>
      <div className={styles.toolbar}>
        {customFields ? (
          <>
            <Button size="small" onClick={() => setJsonText(writeCustomFields(customFields))}>
              {$t('Edit as JSON')}
            </Button>
            <Button size="small" danger onClick={() => save(null)}>
              {$t('Remove Custom Fields')}
            </Button>
          </>
        ) : (
          <Button size="small" onClick={() => save(DEFAULT_CUSTOM_FIELDS)}>
            {$t('Add Custom Fields')}
          </Button>
        )}
      </div>
      {customFields && Object.keys(customFields).length > 0 ? (
        <Scrollable className={styles.fields}>
          <Form layout="horizontal">
            <CustomFieldsForm fields={customFields} onChange={setValue} />
          </Form>
        </Scrollable>
      ) : (
        <p className={styles.note}>{$t('No fields added')}</p>
      )}
    </>
  );
}
