import type { Dialog } from 'test/helpers/dialog';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { GoLiveWindow, logInEverywhere } from 'test/helpers/go-live';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

/**
 * By default expect.poll gives up after one second, too soon for fields that wait for an answer
 * from a service.
 */
const patiently = { timeout: 30_000 };

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;
let window: GoLiveWindow;
let dialog: Dialog;

/**
 * Labels such as Title occur in more than one form, so a lookup is kept within one platform's.
 */
const form = (platform: string) => window.page.locator(`[data-name=${platform}-settings]`);
const sees = (text: string) => window.page.getByText(text).first().waitFor({ timeout: 50_000 });
/**
 * Matches the beginning of a label, so text after the name does no harm, and passes over options
 * that are not on show.
 */
const pick = (label: string) =>
  window.page.locator(`[data-option-label^="${label}"]:visible`).click();

beforeAll(async () => {
  [display, online] = await Promise.all([
    startDisplay(),
    startOnlineServices({ withIngests: true }),
  ]);
  online.tiktok.standing = 'rejected';
  const now = new Date();
  for (const title of ['Slow answer', 'Last choice']) {
    const snippet = { title, description: 'Planned', scheduledStartTime: now.toISOString() };
    online.youtube.addBroadcast({ snippet });
  }
  studio = new RunningStudio({ environment: { ...display.environment, ...online.environment } });
  await Preview.find(studio);
  await logInEverywhere(studio, online);
  await studio.evaluate(
    'main',
    `sm.getResource('StreamSettingsService').setSettings({ warnNoVideoSources: false })`,
  );
  const planned = { title: 'Painting', description: 'With oil', destinationType: 'page' };
  // This is source text for the main window, so the plan goes in as JSON and the time as
  // milliseconds. The block keeps its constants out of the global scope.
  await studio.evaluate(
    'main',
    `{
      const { actions } = sm.getResource('FacebookService');
      const planned = ${JSON.stringify({ ...planned, pageId: '3102' })};
      actions.return.prepopulateInfo().then(() => actions.return.scheduleStream(${+now}, planned));
    }`,
  );
  window = await GoLiveWindow.open(studio);
  dialog = window.dialog;
}, 120_000);
afterAll(async () => {
  // The studio goes first, since it still uses the display and the services.
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), online.stop()]);
});

test('tags are split, checked and at most ten', async () => {
  const tags = dialog.field('Twitch Tags');
  // The space ends the tag, and the hyphen in it brings the complaint.
  await tags.pressSequentially('speed-run ');
  const complaint = window.page.getByText(
    'Do not include special characters or spaces in your tag',
  );
  await complaint.waitFor();
  // Backspace takes a tag away only after a pause in the typing.
  const deleteLast = () => tags.press('Backspace').then(() => complaint.count());
  // Each poll presses Backspace once more before it counts, so the polling itself removes the tag.
  await expect.poll(deleteLast, { interval: 1000 }).toBe(0);
  // Comma and space both separate. These are eleven tags, of which the last, 11, must be dropped.
  await tags.pressSequentially('échecs,шахматы 3 4 5 6 7 8 9 10 11 ');
});

test('a category that was chosen is shown again when its platform comes back', async () => {
  await window.toggle('Kick');
  await dialog.field('Kick Category').fill('Mus');
  await pick('Music');
  await window.toggle('Kick');
  // Without this wait the last line could find the old form on its way out and prove nothing.
  await form('kick').waitFor({ state: 'detached' });
  await window.toggle('Kick');
  await form('kick').getByText('Music').waitFor();
});

test('the broadcast and the video that were chosen last fill their forms', async () => {
  await window.toggle('YouTube', 'Facebook', 'TikTok', 'X (Twitter)');
  await sees('TikTok Live Access not granted');
  await window.page.getByRole('switch', { name: 'Additional Settings' }).click();
  for (const platform of ['youtube', 'facebook']) {
    await form(platform).getByLabel('Use different title and description').check();
  }
  // The answer for the first choice is held back until the second has been made. It then arrives
  // out of date and must not overwrite the title of the last choice.
  const answers = online.hold('GET /youtube/v3/videos');
  await dialog.field('Event').click();
  await pick('Slow answer');
  await answers.arrived;
  await dialog.field('Event').click();
  await pick('Last choice');
  answers.release();
  await dialog.field('Scheduled Video').click();
  await pick('Painting');
  // By default a label matches by part and in any case, so 'Title' would also find 'Use different
  // title and description'.
  const titleOf = (platform: string) =>
    form(platform).getByLabel('Title', { exact: true }).inputValue();
  await expect.poll(() => titleOf('youtube'), patiently).toBe('Last choice');
  await expect.poll(() => titleOf('facebook'), patiently).toBe('Painting');
});

test('what was changed of a broadcast outlasts the switch of another platform', async () => {
  // The fifth test finds this again as the privacyStatus of the broadcast.
  await dialog.choose('Privacy', 'Private');
  await window.toggle('Trovo');
  await dialog.field('Trovo Category').waitFor();
  await form('youtube').getByText('Last choice (').waitFor();
});

test('the platforms get what the forms show', async () => {
  const { server, key } = online.ingests.handOut('tiktok');
  await dialog.field('TikTok Server URL').fill(server);
  await dialog.field('TikTok Stream Key').fill(key);
  await dialog.choose('X (Twitter) Chat Type', 'Verified Only');
  await window.confirm();
  await online.ingests.recording('tiktok', key);

  expect(online.twitch.channel.tags).toEqual('échecs шахматы 3 4 5 6 7 8 9 10'.split(' '));
  expect(online.kick.gameId).toBe('811');
  expect(online.twitter.broadcasts).toMatchObject([{ settings: { chat_option: '3' } }]);
  // The lists must match in length too, so no second video may have been made beside the one that
  // is live.
  expect([...online.facebook.liveVideos.values()]).toMatchObject([{ status: 'LIVE_NOW' }]);
  const broadcasts = [...online.youtube.broadcasts.values()];
  expect(
    broadcasts.map(({ snippet, status }) => [snippet!.title, status!.lifeCycleStatus]),
  ).toEqual([
    ['Slow answer', 'created'],
    ['Last choice', 'ready'],
  ]);
  expect(broadcasts[1].status!.privacyStatus).toBe('private');
}, 120_000);

test('without its login, Facebook keeps no other platform from a new title, and is linked again while live', async () => {
  const read = (member: string) =>
    studio.evaluate('main', `sm.getResource('UserService').${member}`);
  await read(`setPrimaryPlatform('facebook')`);
  online.expireTokens('facebook');
  online.logins.answerAtOnce = 'Allow';
  const openForms = () =>
    studio.evaluate('main', `sm.getResource('StreamingService').actions.showEditStream()`);
  await openForms();
  await dialog.button('Link Facebook Again').waitFor();
  // count does not wait, so it is asked after the link button has appeared.
  expect(await form('facebook').count()).toBe(0);
  await form('youtube').getByText('Last choice (').waitFor();
  await dialog.field('Title').first().fill('After the break');
  // A message stays for a few seconds only: look for it before causing it.
  await Promise.all([sees('Successfully updated'), dialog.button('Update').click()]);
  await expect.poll(() => online.twitch.channel.title, patiently).toBe('After the break');
  await openForms();
  await dialog.button('Link Facebook Again').click();
  const main = await studio.page('main');
  await main.getByRole('button', { name: 'Connect', exact: true }).click();
  await main.getByRole('tree', { name: 'Scenes' }).waitFor();
  expect(await read('state.auth.platforms.facebook.token')).toBe(
    online.account.links.facebook?.token,
  );
  // The button is still offered after the new login, so linking did not end the stream.
  await main.getByRole('button', { name: 'End Stream' }).waitFor();
}, 120_000);
