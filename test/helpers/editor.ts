import type { Locator, Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** The list of scenes or that of sources, as the user works in it. */
export class RowList {
  readonly tree: Locator;

  constructor(
    private readonly studio: RunningStudio,
    page: Page,
    private readonly name: 'Scenes' | 'Sources',
  ) {
    this.tree = page.getByRole('tree', { name });
  }

  row(title: string): Locator {
    return this.tree
      .locator('[data-row]')
      .filter({ has: this.tree.page().getByText(title, { exact: true }) });
  }

  /** Of the rows that are drawn, top first. */
  readTitles(options?: { selected: boolean }): Promise<string[]> {
    const rows = `[role=tree][aria-label=${this.name}] [role=treeitem]${options?.selected ? '[aria-selected=true]' : ''}`;
    return this.studio.evaluate(
      'main',
      `[...document.querySelectorAll('${rows}')].map(row => row.textContent)`,
    );
  }

  async clickIcon(title: string, icon: string) {
    await this.row(title).hover();
    await this.row(title).getByRole('button', { name: icon }).click();
  }

  drag(title: string, side: 'above' | 'into' | 'below', target: string) {
    const y = { above: 3, into: 16, below: 29 }[side];
    return this.row(title).dragTo(this.row(target), { targetPosition: { x: 60, y }, steps: 3 });
  }
}

/** They would lie over the lists. */
export const dismissTips = (studio: RunningStudio) =>
  studio.evaluate(
    'main',
    `['SceneCollectionsHelpTip', 'SourceSelectorFolders'].forEach(key => sm.getResource('DismissablesService').dismiss(key))`,
  );

/** Presses a button of the message box that has that text. */
export async function answerBox(page: Page, text: string, button: string) {
  const box = page.getByRole('dialog').filter({ hasText: text });
  await box.getByRole('button', { name: button }).click();
  await box.waitFor({ state: 'hidden' });
}

/** As from a file manager. */
export async function dropFiles(page: Page, files: string[], { x, y }: { x: number; y: number }) {
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x, y, data });
  }
  await session.detach();
}
