import { Button } from 'antd';
import cx from 'classnames';
import { $t } from 'services/i18n';
import type { NotificationRecord } from 'services/notifications/records';
import type { IssueCode } from 'services/troubleshooter';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import StartStreamingButton from 'views/root/footer/StartStreamingButton';
import { Services } from 'views/services';
import { ModalLayout } from 'views/shared/ModalLayout';
import { timeAgo } from 'views/shared/time-ago';
import { type Advice, getAdvice } from './advice';
import { StreamControls } from './StreamControls';
import styles from './Troubleshooter.module.css';

function Finding({ issue, advice }: { issue: NotificationRecord; advice: Advice }) {
  return (
    <>
      <h4>
        <i className={cx('fa fa-exclamation-triangle', styles.warning)} aria-hidden />
        {issue.code === 'HIGH_CPU_USAGE' ? issue.message.split(':')[0] : issue.message}
      </h4>
      <p>
        {advice.detection} {timeAgo(issue.date)}.
      </p>
    </>
  );
}

function Help({ advice }: { advice: Advice }) {
  return (
    <>
      <h4>{$t('What does this mean?')}</h4>
      <p>{advice.explanation.join(' ')}</p>
      <h4>{$t('What can I do?')}</h4>
      <ul className={styles.remedies}>
        {advice.remedies.map(remedy => (
          <li key={remedy}>{remedy}</li>
        ))}
      </ul>
    </>
  );
}

function PerformanceModeButton() {
  const { CustomizationService } = Services;
  const { performanceMode } = useRealmObject(CustomizationService.state);
  return (
    <Button
      type="primary"
      disabled={performanceMode}
      onClick={() => CustomizationService.actions.setSettings({ performanceMode: true })}
    >
      {$t('Enable Performance Mode')}
    </Button>
  );
}

/** Explains the newest warning of one kind, and offers the first remedies. */
export default function Troubleshooter() {
  const { NotificationsService, SettingsService } = Services;
  const issueCode = useChildWindowParams<IssueCode>('issueCode');
  const issue = useStoreState(() =>
    NotificationsService.views.getAll().find(({ code }) => code === issueCode),
  );
  const advice: Advice | undefined = getAdvice()[issueCode];
  const isNetwork = issueCode === 'FRAMES_DROPPED';
  const footer = (
    <>
      {isNetwork && <StartStreamingButton />}
      <Button onClick={() => SettingsService.actions.showSettings()}>{$t('Open Settings')}</Button>
    </>
  );
  return (
    <ModalLayout scrollable snapToWindowEdge footer={footer}>
      {advice && issue && <Finding issue={issue} advice={advice} />}
      {advice ? <Help advice={advice} /> : $t("You don't have any notifications")}
      {isNetwork && <StreamControls />}
      {issueCode === 'HIGH_CPU_USAGE' && <PerformanceModeButton />}
    </ModalLayout>
  );
}
