/*
 * Walks one running studio through the life of a scene collection: Racing is made, copied, renamed
 * to Podcast, searched for, opened, and Racing is deleted. Each step works on what the step before
 * left, so their order matters. Commands that open the window run in the main page, clicks and
 * typing go to the dialog, and the listed names are read from the child page. The studio is closed
 * before the display it draws on is stopped.
 */
import { Dialog } from 'test/helpers/dialog';
import { startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';
import { expect, onTestFinished, test } from 'vitest';

const poll = <T>(read: () => Promise<T>) => expect.poll(read, { timeout: 15_000 });

test('collections are made, copied, renamed, found, opened and deleted in their window', async () => {
  const display = await startDisplay();
  const studio = new RunningStudio({ environment: display.environment });
  onTestFinished(async () => {
    await studio.closeAndRemoveData();
    await display.stop();
  });
  await Preview.find(studio);
  const dialog = await Dialog.find(studio);
  const { page } = dialog;
  const ask = <T>(member: string) =>
    studio.evaluate<T>('main', `sm.getResource('SceneCollectionsService').${member}`);
  const rows = page.getByRole('listitem');
  const row = (name: string) => rows.filter({ has: page.getByText(name, { exact: true }) });
  // Gives back a polling expectation, so toEqual is tried again until the list settles or 15
  // seconds pass. The order of the names counts.
  const listed = () =>
    poll(() =>
      studio.evaluate(
        'child',
        `[...document.querySelectorAll('li i + span')].map(name => name.textContent)`,
      ),
    );
  const isOpen = (name: string) => row(name).locator('[aria-current=true]').waitFor();
  async function act(name: string, action: string) {
    await row(name).hover();
    await dialog.button(action, row(name)).click();
  }

  await ask('showManageWindow()');
  await page.getByRole('button', { name: /^Start Fresh/ }).click();
  await dialog.type('Enter a Scene Collection Name', 'Racing\n');
  await isOpen('Racing');

  await act('Racing', 'Duplicate');
  await act('Copy of Racing', 'Rename');
  await dialog.type('Enter a Scene Collection Name', 'Podcast\n');
  // Whoever uses the keyboard goes on from there.
  await dialog.button('Rename', row('Podcast')).and(page.locator(':focus')).waitFor();
  // A letter is missing, so a plain substring search would find nothing; the list must still
  // narrow to Podcast.
  await dialog.type('Search Scene Collections', 'podcst');
  await listed().toEqual(['Podcast']);
  await row('Podcast').getByText('Podcast').dblclick();
  await isOpen('Podcast');
  await listed().toEqual(['Podcast']);

  await dialog.close();
  await ask('showManageWindow()');
  await act('Racing', 'Delete');
  await dialog.button('OK').click();
  // Closing the window dropped the search, so Scenes, which this test did not make, shows up
  // again.
  await listed().toEqual(['Podcast', 'Scenes']);

  // Another dialog takes the place of this one and of what it asks.
  await act('Podcast', 'Rename');
  await studio.evaluate('main', `sm.getResource('NotificationsService').showNotifications()`);
  await page.getByRole('tab', { name: 'News' }).click();
});
