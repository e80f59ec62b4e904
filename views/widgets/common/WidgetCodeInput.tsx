import { $t } from 'services/i18n';
import { InfoBanner } from 'views/shared/InfoBanner';
import { CodeInput } from 'views/shared/inputs';
import styles from './common.module.css';
import type { CodeKind } from './custom-code';

interface WidgetCodeInputProps {
  lang: CodeKind;
  value?: string;
  onChange: (text: string) => void;
}

/** Fills the rest of a column. What the widget's page will run has a warning under it. */
export function WidgetCodeInput({ lang, value, onChange }: WidgetCodeInputProps) {
  return (
    <div className={styles.code}>
      <div className={styles.field}>
        <CodeInput key={lang} name={lang} height="100%" nowrap {...{ lang, value, onChange }} />
      </div>
      {lang !== 'json' && (
        <InfoBanner
          type="warning"
          message={$t(
            'Saving custom code can have potential security risks, make sure you trust the code you are about to apply.',
          )}
        />
      )}
    </div>
  );
}
