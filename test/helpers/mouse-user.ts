import type { Locator } from 'playwright-core';
import { sleep } from 'util/time';
import { expect } from 'vitest';
import type { PrivateDisplay } from './display';
import { screenOf } from './screen';
import { type RunningStudio, waitFor } from './studio';

/** Clicks on one spot that follow each other sooner are one double click to the browser. */
const doubleClickMs = 500;

/** Works with the display's own pointer and keys, so what lies outside the screen is out of reach. */
export class MouseUser {
  private readonly screen: ReturnType<typeof screenOf>;

  constructor(
    private readonly studio: RunningStudio,
    display: PrivateDisplay,
  ) {
    this.screen = screenOf(display);
  }

  /** Once it has come to rest. With a pause it is a double click or more, after which the user looks what it did. */
  async click(control: Locator, pause?: number, times = 2) {
    const page = control.page();
    await control.click({ trial: true });
    // The trial has left a pointer of its own on the control.
    await page.mouse.move(0, 0);
    const underPointer = control.and(page.locator(':hover'));
    // A page can be ready before its window is on the screen.
    await waitFor(`${control} under the pointer`, async () => {
      const [x, y] = await this.middleOf(control);
      // The page hears only of a pointer that moves.
      await this.screen.xdotool('mousemove', x - 1, y, 'mousemove', x, y);
      return underPointer.count();
    });
    const clicks = pause ? ['--repeat', times, '--delay', pause] : [];
    await this.screen.xdotool('click', ...clicks, 1);
    if (pause) await sleep(doubleClickMs);
  }

  async type(field: Locator, text: string) {
    await this.click(field);
    await field.and(field.page().locator(':focus')).waitFor();
    await this.screen.xdotool('type', text);
  }

  /** In pixels of the screen. */
  private async middleOf(control: Locator) {
    const box = (await control.boundingBox())!;
    const [left, top, scale, ...screenSize] = await this.studio.evaluate<number[]>(
      control.page(),
      '[screenX, screenY, devicePixelRatio, screen.width, screen.height]',
    );
    const [x, y] = [left + box.x, top + box.y];
    const [right, bottom] = [x + box.width, y + box.height];
    const isOnScreen = x >= 0 && y >= 0 && right <= screenSize[0] && bottom <= screenSize[1];
    expect(isOnScreen, `${control} lies on the screen, from ${x},${y} to ${right},${bottom}`).toBe(
      true,
    );
    return [(x + right) / 2, (y + bottom) / 2].map(value => Math.round(value * scale));
  }
}
