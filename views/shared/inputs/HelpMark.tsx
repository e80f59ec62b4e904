import type { FormItemProps, TooltipProps } from 'antd';
import { isValidElement, type ReactNode } from 'react';
import { $t } from 'services/i18n';
import { isRecord } from 'util/records';
import { FocusTooltip } from '../FocusTooltip';
import styles from './HelpMark.module.css';

/** A question mark that explains a control, under the pointer or with the focus. */
export function HelpMark({ tooltip }: Pick<FormItemProps, 'tooltip'>) {
  const hasOptions = isRecord(tooltip) && !isValidElement(tooltip);
  const options = hasOptions ? (tooltip as TooltipProps) : { title: tooltip as ReactNode };
  const label = typeof options.title === 'string' ? options.title : $t('Help');
  return (
    <FocusTooltip {...options}>
      <button type="button" className={styles.mark} aria-label={label}>
        <i className="icon-question" />
      </button>
    </FocusTooltip>
  );
}
