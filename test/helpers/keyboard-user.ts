import type { CDPSession, Page } from 'playwright-core';
import type { RunningStudio } from './studio';

/** Somebody who uses one window by keyboard and screen reader. */
export class KeyboardUser {
  /** The markup of everything that took the focus and has no name. */
  readonly nameless = new Set<string>();

  private constructor(
    private page: Page,
    private session: CDPSession,
  ) {}

  static async at(studio: RunningStudio, windowId: string) {
    const page = await studio.page(windowId);
    return new KeyboardUser(page, await page.context().newCDPSession(page));
  }

  async press(...keys: string[]) {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  type(text: string, delay = 0) {
    return this.page.keyboard.type(text, { delay });
  }

  /** Types in place of what the field holds. */
  async replace(text: string) {
    await this.press('Control+a');
    await this.type(text);
  }

  /** Presses Tab until the focus is on something of that name; with `Shift+Tab` it goes backwards. */
  async tabTo(name: string | RegExp, key: 'Tab' | 'Shift+Tab' = 'Tab') {
    const passed: string[] = [];
    while (passed.length < 60) {
      await this.press(key);
      const found = await this.readFocus();
      if (typeof name === 'string' ? found === name : name.test(found)) return;
      passed.push(found);
    }
    throw new Error(`${key} does not lead to "${name}", but to: ${passed.join(', ')}`);
  }

  /** The names that the browser gives screen readers for all that has this role. */
  async readNames(role: string) {
    const { nodes } = await this.session.send('Accessibility.getFullAXTree');
    return nodes.filter(node => node.role?.value === role).map(node => node.name?.value);
  }

  /** The name that the browser gives screen readers for what has the focus. */
  async readFocus(): Promise<string> {
    const { session } = this;
    const { result } = await session.send('Runtime.evaluate', {
      expression: 'document.activeElement',
    });
    if (result.className === 'HTMLBodyElement') return '';
    const { objectId } = result;
    const { nodes } = await session.send('Accessibility.getPartialAXTree', {
      objectId,
      fetchRelatives: false,
    });
    const name = String(nodes[0]?.name?.value ?? '').trim();
    // An icon's glyph is no name.
    if (!/[\p{L}\d]/u.test(name)) {
      const { outerHTML } = await session.send('DOM.getOuterHTML', { objectId });
      this.nameless.add(outerHTML.slice(0, 200));
    }
    return name;
  }
}
