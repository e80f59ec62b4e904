/*
 * The dialog in which a broadcast is scheduled, changed, deleted or taken live. All of its state
 * lives in the scheduler, which the page provides through a context: the inputs report each change
 * to it, and the new state comes back down as props. The form of the selected platform fills the
 * body, while the buttons stand in the footer and reach the form only by way of the scheduler.
 */
import { Button, Modal, Spin } from 'antd';
import { $t } from 'services/i18n';
import { describeCalendarTime } from 'views/shared/calendar-time';
import { Form, ListInput, TimeInput, useForm } from 'views/shared/inputs';
import { confirmAsync } from 'views/shared/modals';
import { withinPage } from 'views/shared/modals/within-page';
import { FacebookEditStreamInfo } from 'views/windows/go-live/platforms/facebook/FacebookEditStreamInfo';
import { YoutubeEditStreamInfo } from 'views/windows/go-live/platforms/youtube/YoutubeEditStreamInfo';
import styles from './StreamScheduler.module.css';
import { useStreamScheduler } from './scheduler-controller';

/** Covers the page only: the navigation stays in reach. */
export function EventSettingsModal() {
  const scheduler = useStreamScheduler();
  // Selecting the whole state renders the dialog again on each change. EventForm relies on this,
  // since it gets a snapshot from `getState()` and doesn't subscribe by itself.
  const { time, isModalVisible } = scheduler.store.useState(state => state);
  const formattedDate = describeCalendarTime(time);
  return (
    <Modal
      open={isModalVisible}
      title={
        scheduler.isUpdateMode
          ? $t('Update Scheduled Stream for %{formattedDate}', { formattedDate })
          : $t('Schedule Stream for %{formattedDate}', { formattedDate })
      }
      footer={<ModalButtons />}
      onCancel={scheduler.closeModal}
      destroyOnHidden
      centered
      width="min(600px, 100cqw - 32px)"
      getContainer={false}
      classNames={{ container: styles.dialogContainer, body: styles.dialogBody }}
      styles={withinPage}
    >
      <EventForm {...scheduler.store.getState()} isUpdateMode={scheduler.isUpdateMode} />
    </Modal>
  );
}

/**
 * Derived from the store, so that the form's props follow the state without a second list of
 * fields.
 */
type Shown = ReturnType<ReturnType<typeof useStreamScheduler>['store']['getState']>;

/** It gets the state from above, so that it keeps its look while the dialog fades. */
function EventForm(props: Shown & { isUpdateMode: boolean }) {
  const { time, isLoading, selectedPlatform, platformSettings, isUpdateMode } = props;
  const scheduler = useStreamScheduler();
  const form = useForm();
  // The form is made here, but the button that submits it is outside of this component and knows
  // only the scheduler. So the scheduler is given the form at each render.
  scheduler.setForm(form);
  // Spread into both platform forms, so they agree on the mode. `as const` keeps the literal
  // types, where plain strings would be too wide.
  const modes = { layoutMode: 'singlePlatform', isScheduleMode: true, isUpdateMode } as const;
  // There are two platforms to schedule on, so whatever isn't Facebook gets the YouTube form.
  const isFacebook = selectedPlatform === 'facebook';
  const facebookNote = $t(
    'Please note that while you can schedule streams to Facebook, some will not appear on this calendar due to API limitations',
  );
  return (
    <Spin spinning={isLoading}>
      <Form form={form}>
        {!isUpdateMode && (
          <ListInput
            name="platform"
            label={$t('Platform')}
            value={selectedPlatform}
            options={scheduler.platforms.map(value => ({
              value,
              label: scheduler.getPlatformDisplayName(value),
            }))}
            extra={isFacebook ? facebookNote : undefined}
            onChange={platform => scheduler.showNewEventModal(platform)}
          />
        )}
        <TimeInput name="time" label={$t('Time')} value={time} onChange={scheduler.setTime} />
        {isFacebook ? (
          <FacebookEditStreamInfo
            {...modes}
            value={platformSettings.facebook}
            onChange={settings => scheduler.updatePlatform('facebook', settings)}
          />
        ) : (
          <YoutubeEditStreamInfo
            {...modes}
            value={platformSettings.youtube}
            onChange={settings => scheduler.updatePlatform('youtube', settings)}
          />
        )}
      </Form>
    </Spin>
  );
}

function ModalButtons() {
  // The actions are taken off the scheduler and passed as bare handlers, so they have to work
  // without being called on it.
  const { store, selectedEvent, primaryPlatform, submit, goLive, remove } = useStreamScheduler();
  const isLoading = store.useState(state => state.isLoading);
  // False for a new event, which has no `selectedEvent`: then only "Schedule" is shown. A
  // completed one can only be saved. Going live also needs the event to be on the primary
  // platform.
  const isScheduled = selectedEvent?.status === 'scheduled';

  async function askAndRemove() {
    // Nothing is removed until the user has agreed.
    if (await confirmAsync($t('Delete the event?'))) await remove();
  }

  return (
    <div className={styles.buttons}>
      {isScheduled && (
        <Button danger className={styles.delete} onClick={askAndRemove}>
          {$t('Delete')}
        </Button>
      )}
      {isScheduled && selectedEvent.platform === primaryPlatform && (
        <Button type="primary" onClick={goLive}>
          {$t('Go Live')}
        </Button>
      )}
      <Button type="primary" disabled={isLoading} onClick={submit}>
        {selectedEvent ? $t('Save') : $t('Schedule')}
      </Button>
    </div>
  );
}
