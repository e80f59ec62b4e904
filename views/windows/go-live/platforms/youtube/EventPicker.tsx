import { $t } from 'services/i18n';
import { Services } from 'views/services';
import type { InputProps } from 'views/shared/inputs';
import { injectQuery, useModule } from 'views/store';
import { BroadcastInput } from './BroadcastInput';

/** One that was chosen before is listed however far ahead it lies. */
async function fetchBroadcasts(chosenId?: string) {
  const youtube = Services.YoutubeService.actions.return;
  const broadcasts = await youtube.fetchEligibleBroadcasts();
  if (!chosenId || broadcasts.some(({ id }) => id === chosenId)) return broadcasts;
  return [...broadcasts, await youtube.fetchBroadcast(chosenId)];
}

export function EventPicker(props: InputProps<string>) {
  const { broadcastsQuery } = useModule(
    () => ({ broadcastsQuery: injectQuery([], () => fetchBroadcasts(props.value)) }),
    true,
  );
  return (
    <BroadcastInput
      {...props}
      label={$t('Event')}
      broadcasts={broadcastsQuery.data}
      loading={broadcastsQuery.isLoading}
      extra={broadcastsQuery.error ? $t('Failed to load YouTube events') : undefined}
    />
  );
}
