import { type FormItemProps, Tooltip, type TooltipProps } from 'antd';
import { isValidElement, type ReactNode } from 'react';
import { $t } from 'services/i18n';
import { isRecord } from 'util/records';
import styles from './HelpMark.module.css';

/** A question mark that explains a control, under the pointer or with the focus. */
export function HelpMark({ tooltip }: Pick<FormItemProps, 'tooltip'>) {
  const hasOptions = isRecord(tooltip) && !isValidElement(tooltip);
  const options = hasOptions ? (tooltip as TooltipProps) : { title: tooltip as ReactNode };
  const label = typeof options.title === 'string' ? options.title : $t('Help');
  return (
    <Tooltip {...options} trigger={['hover', 'focus']}>
      <button type="button" className={styles.mark} aria-label={label}>
        <i className="icon-question" />
      </button>
    </Tooltip>
  );
}
