import { $t } from 'services/i18n';
import type { CustomCode } from 'services/widgets';
import { IconButton } from 'views/shared/IconButton';
import { alertAsync } from 'views/shared/modals';
import { WidgetCodeInput } from '../../common/WidgetCodeInput';
import type { Path } from '../paths';
import { useWidgetSettings } from '../widget-settings';
import styles from './code.module.css';

export function CodeEditor({ lang, path }: { lang: keyof CustomCode; path: Path }) {
  const { widgetData, read, write } = useWidgetSettings();
  function restoreDefaults() {
    const code = widgetData.custom_defaults?.[lang];
    if (code === undefined) void alertAsync($t('This widget does not have defaults.'));
    else write(path, code);
  }
  return (
    <>
      <div className={styles.toolbar}>
        <IconButton icon="icon-reset" title={$t('Restore Defaults')} onClick={restoreDefaults} />
      </div>
      <WidgetCodeInput
        lang={lang}
        value={read<string>(...path) ?? ''}
        onChange={code => write(path, code)}
      />
    </>
  );
}
