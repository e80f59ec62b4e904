import type { Page } from 'playwright-core';
import type { OnlineServices } from 'test/stand-ins/online-services';
import { Dialog } from './dialog';
import { logInWithTwitch } from './login';
import { type RunningStudio, waitFor } from './studio';

/** With Twitch, to an account that has all eight platforms. */
export async function logInEverywhere(studio: RunningStudio, online: OnlineServices) {
  online.account.link('facebook', 'kick', 'tiktok', 'trovo', 'twitter', 'youtube');
  await logInWithTwitch(studio);
  const user = `sm.getResource('UserService')`;
  await studio.evaluate('main', `${user}.actions.return.startAuth('instagram', 'internal', true)`);
  await waitFor('the platforms', () =>
    studio.evaluate('main', `${user}.views.linkedPlatforms.length === 8`),
  );
}

/** The Go Live window, by what its user reads. */
export class GoLiveWindow {
  readonly page: Page;

  constructor(readonly dialog: Dialog) {
    this.page = dialog.page;
  }

  /** By the button of the footer. */
  static async open(studio: RunningStudio) {
    const footer = (await studio.page('main')).getByRole('contentinfo');
    await footer.getByRole('button', { name: 'Go Live' }).click();
    const window = new GoLiveWindow(await Dialog.find(studio));
    await window.loaded();
    return window;
  }

  /** Of a platform, or of a custom destination. */
  card(name: string) {
    return this.page.getByRole('listitem', { name });
  }

  async toggle(...names: string[]) {
    for (const name of names) await this.card(name).getByRole('switch').click();
  }

  loaded() {
    return this.dialog.button('Confirm & Go Live').click({ trial: true });
  }

  confirm() {
    return this.dialog.button('Confirm & Go Live').click();
  }

  /** Until that line of the checklist is in that state. */
  reaches(step: string, state: 'Not started' | 'In progress' | 'Done' | 'Failed') {
    const line = this.page.getByRole('listitem').filter({ hasText: step });
    return line.getByRole('img', { name: state }).waitFor();
  }
}
