import type { Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** Gives the page of the dialog window. */
export async function openShowcase(studio: RunningStudio): Promise<Page> {
  await studio.evaluate('main', `sm.getResource('SourcesService').showShowcase()`);
  const page = await studio.page('child');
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
