import type { Page } from 'playwright-core';
import { openDialog } from './dialog';
import type { RunningStudio } from './studio';

/** Gives the page of the dialog window, once it shows that category. */
export async function openSettings(studio: RunningStudio, category: string): Promise<Page> {
  const page = await openDialog(studio, () =>
    studio.evaluate('main', `sm.getResource('SettingsService').showSettings('${category}')`),
  );
  await page.getByRole('main', { name: category }).waitFor();
  return page;
}

/** By a click in the open window. */
export async function showCategory(page: Page, category: string) {
  await page.getByRole('menuitem', { name: category, exact: true }).click();
  await page.getByRole('main', { name: category }).waitFor();
}

/** In the list with that label. */
export async function chooseOption(page: Page, label: string, option: string) {
  await page.getByRole('combobox', { name: label, exact: true }).click();
  const list = page.locator('.ant-select-dropdown:visible');
  await list.getByText(option, { exact: true }).last().click();
  await list.waitFor({ state: 'hidden' });
}
