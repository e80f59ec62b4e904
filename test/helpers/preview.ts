import { decode } from 'fast-png';
import type { Page } from 'playwright-core';
import { fitPicture } from 'util/fit-picture';
import { type RunningStudio, waitFor } from './studio';

/** Finding the preview takes the whole start of a studio, on a machine that may be busy. */
const startTime = 50_000;

export type Color = [red: number, green: number, blue: number];

const canvas = { width: 1920, height: 1080 };
const padding = 10;

/** The preview of the main canvas in the studio window, by positions on the canvas. */
export class Preview {
  private constructor(
    private readonly studio: RunningStudio,
    readonly page: Page,
    /** Where the canvas lies in the page. */
    private readonly area: { x: number; y: number; width: number; height: number },
  ) {}

  static async find(studio: RunningStudio, selector = '#horizontal-display'): Promise<Preview> {
    const place = await waitFor(
      'the preview',
      () =>
        studio
          .evaluate<{ x: number; y: number; width: number; height: number } | null>(
            'main',
            `document.querySelector('${selector}')?.getBoundingClientRect().toJSON()`,
          )
          .catch(() => null),
      startTime,
    );
    const page = await studio.page('main');
    // Until it has gone, the loading view tints the picture.
    await page.locator('#mainWrapper > .fade-leave').waitFor({ state: 'detached' });
    const picture = fitPicture(place, padding, canvas);
    return new Preview(studio, page, {
      ...picture,
      x: place.x + picture.x,
      y: place.y + picture.y,
    });
  }

  toPage(x: number, y: number) {
    const { area } = this;
    return {
      x: area.x + (x * area.width) / canvas.width,
      y: area.y + (y * area.height) / canvas.height,
    };
  }

  /** Holds the left button down all the way, and goes there in steps as a hand does. */
  async drag(from: [x: number, y: number], to: [x: number, y: number]) {
    const { mouse } = this.page;
    const [start, end] = [this.toPage(...from), this.toPage(...to)];
    await mouse.move(start.x, start.y);
    await mouse.down();
    await mouse.move(end.x, end.y, { steps: 10 });
    await mouse.up();
  }

  async click(x: number, y: number) {
    const point = this.toPage(x, y);
    await this.page.mouse.click(point.x, point.y);
  }

  /** What the page shows there. */
  async colorAt(x: number, y: number): Promise<Color> {
    const point = this.toPage(x, y);
    const clip = { x: Math.floor(point.x), y: Math.floor(point.y), width: 1, height: 1, scale: 1 };
    const { data } = decode(await this.studio.screenshot('main', clip));
    return [data[0], data[1], data[2]];
  }

  /** Waits until the page shows about that colour there. */
  async shows(x: number, y: number, color: Color) {
    let seen: Color = [0, 0, 0];
    const isNear = () => seen.every((value, channel) => Math.abs(value - color[channel]) <= 6);
    await waitFor('a colour', async () => {
      seen = await this.colorAt(x, y);
      return isNear();
    }).catch(() => {
      throw new Error(`The preview shows ${seen} at ${x}, ${y}, not ${color}`);
    });
  }
}
