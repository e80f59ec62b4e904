import cx from 'classnames';
import type { CSSProperties } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import styles from './AddDestinationButton.module.css';

const showStreamSettings = () => Services.SettingsService.actions.showSettings('Stream');

/** Leads to the settings page on which destinations are added. */
export function AddDestinationButton(props: { className?: string; style?: CSSProperties }) {
  return (
    <button
      type="button"
      className={cx(styles.button, props.className)}
      style={props.style}
      onClick={showStreamSettings}
    >
      <i className="icon-add" aria-hidden />
      <span className="flex--grow">{$t('Add Destination')}</span>
    </button>
  );
}
