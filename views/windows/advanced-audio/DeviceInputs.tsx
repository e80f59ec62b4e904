import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { SwitchInput } from 'views/shared/inputs';
import { useLiveRows } from 'views/shared/obs/use-live-rows';
import { RowList } from './RowList';

/** Where a source without a picture gets its sound from: a device, or a program's window. */
export function DeviceInputs({ sourceId }: { sourceId: string }) {
  const { SourcesService, EditorCommandsService } = Services;
  const { rows } = useLiveRows({
    read: () => SourcesService.getPropertiesFormData(sourceId),
    changes: SourcesService.sourceUpdated,
    isOwn: updated => updated.sourceId === sourceId,
  });
  const [window, device, timing] = ['window', 'device_id', 'use_device_timing'].map(name =>
    rows.find(row => row.name === name && row.visible),
  );
  const edit = (name: string) => (value: unknown) =>
    EditorCommandsService.actions.executeCommand('EditSourceSettingsCommand', sourceId, {
      [name]: value,
    });

  return (
    <>
      {window && <RowList row={window} label={$t('Window')} onChange={edit(window.name)} />}
      {device && <RowList row={device} label={$t('Device')} onChange={edit(device.name)} />}
      {timing && (
        <SwitchInput
          name={timing.name}
          label={$t('Use Device Timestamps')}
          value={timing.value === true}
          onChange={edit(timing.name)}
        />
      )}
    </>
  );
}
