import { App } from 'antd';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';

/** Gives what tells the user of a test alert that was not sent. */
export function useTestAlertFailure() {
  const { message } = App.useApp();
  return (failure: unknown) => {
    console.warn('A test alert was not sent:', getFailureText(failure));
    message.error($t('The test alert could not be sent.'));
  };
}
