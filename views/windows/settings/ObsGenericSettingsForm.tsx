import type { ComponentProps } from 'react';
import { ObsFormGroup } from 'views/shared/obs';
import { useObsSettings } from './use-obs-settings';

type FormProps = Pick<ComponentProps<typeof ObsFormGroup>, 'type'>;

/** The engine's rows of the page's category. Each change is saved at once. */
export function ObsGenericSettingsForm({ type }: FormProps) {
  const { settingsFormData, saveSettings } = useObsSettings();
  return <ObsFormGroup value={settingsFormData} onChange={saveSettings} type={type} />;
}
