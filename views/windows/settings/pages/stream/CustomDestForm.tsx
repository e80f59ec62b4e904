import { getHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { FormFactory, metadata } from 'views/shared/inputs';
import { useModule } from 'views/store';
import { StreamSettingsModule } from './stream-settings-module';

async function refuseOwnRelay(_rule: unknown, url = '') {
  if (!url.includes(getHost('webDomain'))) return;
  throw new Error(
    $t(
      'Please connect platforms directly from Quillmarch Rirevur instead of adding Quillmarch Multistream as a custom destination',
    ),
  );
}

export function CustomDestForm() {
  const { formValues, updateCustomDestForm, saveCustomDest, stopEditing } =
    useModule(StreamSettingsModule);
  return (
    <FormFactory
      name="customDestForm"
      formOptions={{ layout: 'vertical' }}
      metadata={{
        name: metadata.text({ label: $t('Name'), required: true }),
        url: metadata.text({
          label: 'URL',
          rules: [{ validator: refuseOwnRelay }, { required: true }],
        }),
        streamKey: metadata.text({ label: $t('Stream Key'), isPassword: true }),
      }}
      values={formValues}
      onChange={field => (text: string) => updateCustomDestForm({ [field]: text })}
      onSubmit={saveCustomDest}
      onCancel={stopEditing}
    />
  );
}
