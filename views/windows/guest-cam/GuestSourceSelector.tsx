import type { GuestRecord } from 'services/guest-cam';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ListInput } from 'views/shared/inputs';
import { confirmAsync } from 'views/shared/modals';
import { nameOf, useGuestCam } from './controller';

/** What the user must confirm before the guest gets that source, if anything. */
function questionBefore(guest: GuestRecord, sourceId: string | null) {
  if (sourceId === null) {
    return $t('Are you sure you want to unassign %{guestName} from the source?', {
      guestName: nameOf(guest),
    });
  }
  const occupant = Services.GuestCamService.views.getGuestBySourceId(sourceId);
  if (!occupant) return undefined;
  return $t(
    'The source %{sourceName} is already occupied by %{guestName}. If you continue, %{guestName} will be unassigned.',
    {
      sourceName: Services.SourcesService.views.getSource(sourceId)?.name,
      guestName: nameOf(occupant),
    },
  );
}

export function GuestSourceSelector({ guest }: { guest: GuestRecord }) {
  const controller = useGuestCam();
  const options = useStoreState(() => controller.availableSources);

  async function choose(sourceId: string | null) {
    const question = questionBefore(guest, sourceId);
    if (question && !(await controller.whileAsking(confirmAsync(question)))) return;
    Services.GuestCamService.actions.setGuestSource(guest.remoteProducer.streamId, sourceId);
  }

  return (
    <ListInput<string | null>
      label={$t('Assign to Source')}
      options={options}
      listHeight={120}
      value={guest.sourceId ?? null}
      onChange={choose}
    />
  );
}
