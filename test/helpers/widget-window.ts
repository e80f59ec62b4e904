import type { OnlineServices } from 'test/stand-ins/online-services';
import { Dialog } from './dialog';
import { openLogin, waitForEditor } from './login';
import { chooseInShowcase } from './showcase';
import { type RunningStudio, waitFor } from './studio';

/** With Twitch, as a user whose alert box has the short window. */
export async function logInForWidgets(studio: RunningStudio, online: OnlineServices) {
  const feature = 'tarvo--modern-widgets';
  online.account.features.push(feature);
  const main = await openLogin(studio);
  await main.getByRole('button', { name: 'Log in with Twitch' }).click();
  await waitForEditor(main);
  const features = `sm.getResource('IncrementalRolloutService').state.availableFeatures`;
  await waitFor('the features', () => studio.evaluate('main', `${features}.includes('${feature}')`));
}

/** By its tile in the showcase. Gives its settings window, once that has loaded. */
export async function addWidget(studio: RunningStudio, tile: string) {
  await chooseInShowcase(studio, tile);
  const dialog = await Dialog.find(studio);
  await dialog.button('Add Source').click();
  await dialog.page.getByText('Browser Settings').waitFor();
  return dialog;
}
