import type { Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** By a click in the side navigation. Gives the main window's page. */
export async function openLogin(studio: RunningStudio): Promise<Page> {
  const page = await studio.page('main');
  await page.getByRole('menuitem', { name: 'Login' }).click();
  await page.getByRole('button', { name: 'Log in with Twitch' }).waitFor();
  return page;
}

export const waitForEditor = (page: Page) =>
  page.getByRole('contentinfo').getByRole('button', { name: 'Go Live' }).waitFor();

/** Until the editor is back. Gives the main window's page. */
export async function logInWithTwitch(studio: RunningStudio): Promise<Page> {
  const page = await openLogin(studio);
  await page.getByRole('button', { name: 'Log in with Twitch' }).click();
  await waitForEditor(page);
  return page;
}
