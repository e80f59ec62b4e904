import type { Page } from 'playwright-core';

/** Binds keys such as "Control+F9" on the Hotkeys page, in the last line of that action. */
export async function bindKey(page: Page, action: string, keys: string) {
  await page.getByRole('textbox', { name: action, exact: true }).last().click();
  await page.keyboard.press(keys);
}
