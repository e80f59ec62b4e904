import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** Makes it look as if OBS Studio had one scene in that folder of settings, and these profiles. */
export function installObs(folder: string, profiles: string[] = []) {
  const basic = join(folder, 'obs-studio/basic');
  mkdirSync(join(basic, 'scenes'), { recursive: true });
  for (const name of profiles) mkdirSync(join(basic, 'profiles', name), { recursive: true });
  const sources = [{ id: 'scene', name: 'Old Scene', settings: { items: [] } }];
  writeFileSync(join(basic, 'scenes/Old.json'), JSON.stringify({ sources }));
}

/** The onboarding, by what its user reads. */
export class FirstSteps {
  private constructor(readonly page: Page) {}

  static async find(studio: RunningStudio) {
    return new FirstSteps(await studio.page('main'));
  }

  button(name: string) {
    return this.page.getByRole('button', { name, exact: true });
  }

  shows(title: string) {
    return this.page
      .getByRole('heading', { name: title, exact: true })
      .waitFor({ timeout: 50_000 });
  }

  /** A screen reader says it, and goes on from there. */
  says(title: string) {
    const step = this.page.getByRole('group', { name: title, exact: true });
    return step.and(this.page.locator(':focus')).waitFor();
  }

  /** Without the mouse: Tab until it has the focus, then Enter. */
  async press(name: string) {
    const button = this.button(name);
    await button.waitFor();
    for (let tabs = 0; !(await button.and(this.page.locator(':focus')).count()); tabs++) {
      if (tabs > 40) throw new Error(`The keyboard does not reach "${name}"`);
      await this.page.keyboard.press('Tab');
    }
    await this.page.keyboard.press('Enter');
  }

  /** From the welcome to the step after the login. */
  async logInWithTwitch() {
    await this.press('Live Streaming');
    await this.press('Continue');
    await this.press('Login');
    await this.page.getByRole('button', { name: 'Log in with Twitch' }).click();
  }
}
