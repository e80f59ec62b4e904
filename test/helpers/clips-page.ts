import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** Plays the user at the desktop's file dialog, where the folder leads `PATH`. Gives the way to choose. */
export function installFileDialog(folder: string) {
  const answer = join(folder, 'answer');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\ncat '${answer}'\n`, { mode: 0o755 });
  return (path: string) => writeFileSync(answer, `${path}\n`);
}

/** The highlighter's clips, as the user works with them. */
export class ClipsPage {
  readonly dialog: Locator;
  readonly tiles: Locator;

  constructor(
    private readonly studio: RunningStudio,
    private readonly page: Page,
  ) {
    this.dialog = page.getByRole('dialog').first();
    this.tiles = page.locator('[data-clip-id]');
  }

  button(name: string, within: Page | Locator = this.page) {
    return within.getByRole('button', { name, exact: true });
  }

  readOrder(): Promise<string[]> {
    return this.studio.evaluate(
      'main',
      `[...document.querySelectorAll('[data-clip-id]')].map(tile => tile.dataset.clipId)`,
    );
  }

  /** Presses a button that shows while the pointer is on the tile. */
  async useTile(place: number, button: string) {
    await this.tiles.nth(place).hover();
    await this.button(button, this.tiles.nth(place)).click();
  }

  /** By so many pixels. `beforeDrop` says when the page has followed. */
  async drag(target: Locator, by: { x: number; y: number }, beforeDrop?: () => Promise<unknown>) {
    await target.hover();
    const { x, y, width, height } = (await target.boundingBox())!;
    await this.page.mouse.down();
    await this.page.mouse.move(x + width / 2 + by.x, y + height / 2 + by.y, { steps: 6 });
    await beforeDrop?.();
    await this.page.mouse.up();
  }

  clickBackdrop() {
    return this.page
      .locator('.ant-modal-wrap')
      .first()
      .click({ position: { x: 4, y: 4 } });
  }

  async closeDialog() {
    await this.clickBackdrop();
    await this.dialog.waitFor({ state: 'hidden' });
  }
}
