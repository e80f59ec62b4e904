import { $t } from 'services/i18n';
import type { ObsFormField } from 'services/settings/form-fields';
import { Services } from 'views/services';
import { ObsForm, useLiveRows } from 'views/shared/obs';

/** Lives for one filter, so that a late edit can't reach another: give it the name as its key. */
export function FilterSettings({ sourceId, name }: { sourceId: string; name: string }) {
  const { SourceFiltersService, EditorCommandsService } = Services;
  const { rows } = useLiveRows({
    read: () => SourceFiltersService.getPropertiesFormData(sourceId, name),
    changes: SourceFiltersService.filterUpdated,
    isOwn: updated => updated.sourceId === sourceId && updated.name === name,
  });

  // The row alone: the others may not hold an edit yet that is still under way.
  function edit(row: ObsFormField) {
    if (!SourceFiltersService.views.getFilter(sourceId, name)) return;
    const { actions } = EditorCommandsService;
    actions.executeCommand('EditFilterPropertiesCommand', sourceId, name, [row]);
  }

  if (!rows.some(row => row.visible))
    return <p>{$t('No settings are available for this filter')}</p>;
  return (
    <ObsForm layout="horizontal" value={rows} onChange={(edited, index) => edit(edited[index])} />
  );
}
