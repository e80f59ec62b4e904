import dayjs from 'dayjs';
import { $t } from 'services/i18n';
import type { Broadcast } from 'services/platforms/youtube/data-api';
import { type InputProps, ListInput, type ListOption } from 'views/shared/inputs';
import styles from './BroadcastInput.module.css';

interface BroadcastInputProps extends InputProps<string> {
  broadcasts: Broadcast[];
  loading?: boolean;
}

const getDate = ({ scheduledStartTime }: NonNullable<Broadcast['snippet']>) =>
  scheduledStartTime ? dayjs(scheduledStartTime).format('MMM D, YYYY') : '';

/** One of the user's broadcasts, or the empty id for a new one. */
export function BroadcastInput({ broadcasts, ...props }: BroadcastInputProps) {
  const newEvent = $t('Create New Event');
  const options = [
    { value: '', label: newEvent },
    ...broadcasts.map(({ id = '', snippet }) => ({ value: id, label: snippet?.title ?? '' })),
  ];
  const findSnippet = (id: string) => broadcasts.find(broadcast => broadcast.id === id)?.snippet;

  function drawChoice({ value, label }: ListOption<string>) {
    const date = getDate(findSnippet(value) ?? {});
    return date ? `${label} (${date})` : label;
  }

  function drawRow({ value, label }: ListOption<string>) {
    const snippet = findSnippet(value);
    return (
      <div className={styles.row}>
        {snippet ? (
          <img className={styles.picture} src={snippet.thumbnails?.default?.url} alt="" />
        ) : (
          <div className={styles.picture}>
            <i className="fas fa-plus" aria-hidden />
          </div>
        )}
        <div className={styles.texts}>
          <div>{label}</div>
          {snippet && <div className={styles.description}>{snippet.description}</div>}
        </div>
        {snippet && <div className={styles.date}>{getDate(snippet)}</div>}
      </div>
    );
  }

  return (
    <ListInput
      {...props}
      options={options}
      placeholder={newEvent}
      showSearch
      labelRender={drawChoice}
      optionRender={drawRow}
    />
  );
}
