import type { Page } from 'playwright-core';
import { Dialog, openDialog } from './dialog';
import type { RunningStudio } from './studio';

/** Gives the page of the dialog window. */
export async function openShowcase(studio: RunningStudio): Promise<Page> {
  const page = await openDialog(studio, () =>
    studio.evaluate('main', `sm.getResource('SourcesService').showShowcase()`),
  );
  await page.getByRole('searchbox').waitFor();
  return page;
}

/** Up to the question of its name, or of which one that exists. */
export async function chooseInShowcase(studio: RunningStudio, tile: string): Promise<Page> {
  const page = await openShowcase(studio);
  await page.getByRole('button', { name: tile, exact: true }).first().dblclick();
  await page.getByRole('button', { name: 'Cancel' }).waitFor();
  return page;
}

/** By its tile in the showcase. Gives its settings window, once that has loaded. */
export async function addWidget(studio: RunningStudio, tile: string) {
  await chooseInShowcase(studio, tile);
  const dialog = await Dialog.find(studio);
  await dialog.button('Add Source').click();
  await dialog.page.getByText('Browser Settings').waitFor();
  return dialog;
}
