import { openDialog } from './dialog';
import type { RunningStudio } from './studio';

/** The page of the advanced audio window, with the form of that source open. */
export async function openAdvancedAudio(studio: RunningStudio, sourceId?: string) {
  const argument = sourceId ? JSON.stringify(sourceId) : '';
  const page = await openDialog(studio, () =>
    studio.evaluate('main', `sm.getResource('AudioService').showAdvancedSettings(${argument})`),
  );
  await page.getByRole('tab', { name: 'Source Settings' }).waitFor();
  return page;
}
