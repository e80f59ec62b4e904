import cx from 'classnames';
import { $t } from 'services/i18n';
import { type RecentEventRecord, timeOf } from 'services/recent-events';
import { useRenderInterval } from 'views/hooks/timing';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import PlatformLogo, { type LogoPlatform } from 'views/shared/PlatformLogo';
import { ageOf } from 'views/shared/time-ago';
import { describeAmount } from './amount';
import styles from './RecentEvents.module.css';

const logos = new Map<string | undefined, LogoPlatform>([
  ['twitch_account', 'twitch'],
  ['youtube_account', 'youtube'],
  ['facebook_account', 'facebook'],
  ['trovo_account', 'trovo'],
  ['quillmarch', 'quillmarch'],
  ['quillmarchcharity', 'quillmarch'],
]);

export function EventCell({ event }: { event: RecentEventRecord }) {
  const { actions, views } = Services.RecentEventsService;
  useRenderInterval(() => {}, 60_000);
  const time = timeOf(event);
  const logo = logos.get(event.platform);
  const viewer = event.from || event.name;
  const amount = describeAmount(event);
  const whisper = event.comment || event.message;

  return (
    <div className={cx(styles.cell, event.read && styles.cellRead)}>
      <button
        type="button"
        className={styles.text}
        aria-pressed={event.read}
        onClick={() => actions.readAlert(event)}
      >
        {!Number.isNaN(time) && <span className={styles.timestamp}>{ageOf(time)}</span>}
        {logo && <PlatformLogo platform={logo} className={styles.logo} />}
        <span className={styles.name}>{event.gifter || viewer}</span>
        <span className={styles.message}>{views.getEventString(event)}</span>
        {!!event.gifter && <span className={cx(styles.name, styles.message)}>{viewer}</span>}
        {amount && <span className={amount.look && styles[amount.look]}>{amount.text}</span>}
        {!!whisper && <span className={styles.whisper}>{whisper}</span>}
      </button>
      <IconButton
        icon="icon-repeat"
        title={$t('Repeat Alert')}
        placement="left"
        className={styles.repeat}
        onClick={() => actions.repeatAlert(event)}
      />
    </div>
  );
}
