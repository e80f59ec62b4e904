import type { Locator, Page } from 'playwright-core';
import { type RunningStudio, waitFor } from './studio';

/** Gives the page of the dialog window once the dialog before has left it, which can look like the new one. */
export async function openDialog(
  studio: RunningStudio,
  open: () => Promise<unknown>,
): Promise<Page> {
  const page = await studio.page('child');
  const before = await page.locator('[data-name=title-bar] + div > *').elementHandles();
  await open();
  await Promise.all(before.map(dialog => dialog.waitForElementState('hidden')));
  return page;
}

/** The child window, or the forms of another, by what its user reads. */
export class Dialog {
  private constructor(
    private readonly studio: RunningStudio,
    readonly page: Page,
  ) {}

  static async find(studio: RunningStudio, windowId = 'child') {
    return new Dialog(studio, await studio.page(windowId));
  }

  /** Not that of a view on its way out, which takes no more clicks. */
  button(name: string, within: Page | Locator = this.page) {
    const page = 'page' in within ? within.page() : within;
    const inUse = page.locator(':not([inert] *)');
    return within.getByRole('button', { name, exact: true }).and(inUse);
  }

  /** What takes the keys for the input of that label. A slider has its box of numbers. */
  field(label: string) {
    return this.page.getByLabel(label, { exact: true }).and(this.page.locator('input, textarea'));
  }

  /** Key by key, in place of what the field holds. */
  async type(label: string, text: string) {
    await this.field(label).press('Control+a');
    await this.page.keyboard.type(text);
  }

  /** By the arrow keys, since a long list has only the entries that are in sight. */
  async choose(label: string, option: string) {
    await this.field(label).click();
    const list = this.page.locator('.ant-select-dropdown:visible');
    const entry = list.locator('.ant-select-item-option-active').getByText(option, { exact: true });
    await waitFor(`"${option}" in the list`, async () => {
      if (await entry.count()) return true;
      await this.page.keyboard.press('ArrowDown');
    });
    await this.page.keyboard.press('Enter');
    await list.waitFor({ state: 'hidden' });
  }

  async addFilter(type: string) {
    await this.button('Add Filter').click();
    await this.choose('Filter type', type);
    await this.button('Add').click();
    await this.page.getByRole('dialog').waitFor({ state: 'hidden' });
  }

  /** By the last button of that name: the title bar has a "Close" too, and so has a toast. */
  async close(name = 'Close') {
    await this.button(name).and(this.page.locator(':not(.ant-notification *)')).last().click();
    await this.closed();
  }

  closed() {
    const isHidden = `!sm.getResource('WindowsService').state.child.isShown`;
    return waitFor('the dialog’s end', () => this.studio.evaluate('main', isHidden));
  }
}
