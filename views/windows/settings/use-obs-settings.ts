import { createContext, useContext } from 'react';
import type { ObsFormSection } from 'services/settings/form-sections';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** The category whose page a view stands in. It never changes for the life of the view. */
export const CategoryContext = createContext('General');

/** The engine's form of the page's category. */
export function useObsSettings() {
  const { SettingsService } = Services;
  const page = useContext(CategoryContext);
  const settingsFormData = useStoreState(() => SettingsService.state[page]?.formData ?? []);
  // Waits for the worker, so that the next change builds on what the engine made of this one.
  const saveSettings = (sections: ObsFormSection[]) => SettingsService.setSettings(page, sections);
  return { page, settingsFormData, saveSettings };
}
