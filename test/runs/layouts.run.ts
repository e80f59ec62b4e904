import type { Locator, Page } from 'playwright-core';
import { ELayout } from 'services/layout/layout-data';
import { setAccount } from 'test/helpers/account';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { type Color, Preview } from 'test/helpers/preview';
import { screenOf } from 'test/helpers/screen';
import { RunningStudio } from 'test/helpers/studio';
import { siteColor, startWebSite, type WebSite } from 'test/stand-ins/web-site';
import { overlap } from 'util/rect';
import { sleep } from 'util/time';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;
let site: WebSite;
let page: Page;

const red: Color = [255, 0, 0];
const black: Color = [0, 0, 0];

const evaluate = <T>(expression: string) => studio.evaluate<T>('main', expression);
const call = <T>(service: string, method: string, ...args: unknown[]) =>
  evaluate<T>(`sm.getResource('${service}').actions.return.${method}(...${JSON.stringify(args)})`);
const poll = <T>(read: () => Promise<T>) => expect.poll(read, { timeout: 15_000 });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const cell = (slot: number) => page.locator(`[data-slot="${slot}"]`);
const boxOf = async (element: Locator) => (await element.boundingBox())!;
const readTab = () => evaluate(`sm.getResource('LayoutService').views.currentTab`);

/** The colour is 0xAABBGGRR. */
const fillScene = (color: number) =>
  evaluate(`void sm.getResource('EditorCommandsService').executeCommand(
    'CreateNewItemCommand', sm.getResource('ScenesService').views.activeSceneId,
    'Colour', 'color_source', { color: ${color}, width: 1920, height: 1080 })`);

/** The pixel of the screen in the element's middle. */
async function findPixel(element: Locator) {
  const { x, y, width, height } = await boxOf(element);
  const [left, top] = await evaluate<number[]>('[screenX, screenY]');
  const [column, row] = [left + x + width / 2, top + y + height / 2].map(Math.round);
  return () => screenOf(display).at(column, row);
}

/** Takes the element by its middle and moves the pointer; the button stays down. */
async function pull(element: Locator, right: number, down: number) {
  const { x, y, width, height } = await boxOf(element);
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + right, y + height / 2 + down, { steps: 4 });
}

/** A whole drag before the page can draw again, as on a busy machine. */
async function flick(element: Locator, target: Locator) {
  const [from, to] = await Promise.all([element, target].map(boxOf));
  const steps = [
    { type: 'pointerdown', ...from },
    { type: 'pointermove', ...from, x: from.x + 10 },
    { type: 'pointermove', ...to },
    { type: 'pointerup', ...to },
  ];
  await evaluate(`{
    const held = document.elementFromPoint(${from.x + 20}, ${from.y + 20});
    for (const { type, x, y } of ${JSON.stringify(steps)}) {
      const pointer = { clientX: x + 20, clientY: y + 20, isPrimary: true, bubbles: true };
      held.dispatchEvent(new PointerEvent(type, pointer));
    }
  }`);
}

beforeAll(async () => {
  [display, site] = await Promise.all([startDisplay(), startWebSite()]);
  studio = new RunningStudio({ environment: display.environment });
  ({ page } = await Preview.find(studio));
  page.setDefaultTimeout(20_000);
  await setAccount(studio);
  await fillScene(0xff0000ff);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
  site.stop();
});

test('a bar follows the pointer under a running preview, and its size is stored on release', async () => {
  await poll(readTab).not.toMatchObject({ resizes: { bar2: 240 } });
  const before = await readTab();
  const handle = page.getByRole('separator', { name: 'Resize' }).nth(1);
  const { height } = await boxOf(cell(3));
  await pull(handle, 0, -37);
  await poll(async () => (await boxOf(cell(3))).height).toBeCloseTo(height + 37, 0);
  await (await findPixel(cell(1)))().toBe('#ff0000');
  expect(await readTab()).toEqual(before);
  await page.mouse.up();
  await poll(readTab).not.toEqual(before);

  await pull(handle, 0, 500);
  await page.mouse.up();
  await poll(async () => Math.floor((await boxOf(cell(3))).height / 10)).toBe(12);
});

test('the arrow keys move a bar that has the focus, and not the selected item', async () => {
  expect(await evaluate(`sm.getResource('SelectionService').state.selectedIds`)).toHaveLength(1);
  const { height } = await boxOf(cell(3));
  await page.getByRole('separator', { name: 'Resize' }).nth(1).focus();
  for (let press = 0; press < 6; press++) await page.keyboard.press('ArrowUp');
  await poll(async () => (await boxOf(cell(3))).height).toBeGreaterThan(height + 90);
  expect(
    await evaluate(
      `sm.getResource('ScenesService').views.activeScene.getItems()[0].transform.position`,
    ),
  ).toEqual({ x: 0, y: 0 });
});

test('a new tab gets another layout and a web page, which appears on the screen', async () => {
  await page.getByRole('menuitem', { name: 'Layout Editor' }).click();
  await button('Add Tab').click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Games');
  expect(await button('Save New Tab').isDisabled()).toBe(true);
  await page.getByRole('radio', { name: 'icon-camera' }).check();
  await button('Save New Tab').click();
  await button('Pane at the right').click();

  // By keyboard into the first zone, from where the pointer takes it and its address to the second.
  const zone = (slot: number) => page.locator(`[data-zone="${slot}"]`);
  await button('Website').focus();
  await page.keyboard.press('Space');
  // The drag listens to keys from the next timer on.
  await evaluate('new Promise(resolve => setTimeout(resolve))');
  for (const key of ['ArrowRight', 'ArrowRight', 'Space']) await page.keyboard.press(key);
  await zone(2).getByRole('textbox').fill(site.address.replace('http', 'HTTP'));
  await zone(2).dragTo(zone(1), { sourcePosition: { x: 20, y: 20 }, steps: 4 });
  await zone(2).getByText('Editor Display').waitFor();
  await flick(zone(1), zone(2));
  await zone(1).getByText('Editor Display').waitFor();
  await poll(async () => {
    // Right after a drag, a click is taken for its end.
    await button('Save Changes')
      .click({ timeout: 1000 })
      .catch(() => {});
    return cell(2).count();
  }).toBe(1);

  expect(await readTab()).toMatchObject({
    name: 'Games',
    icon: 'icon-camera',
    currentLayout: 'OnePaneR',
    slottedElements: { Display: { slot: '1' }, Browser: { slot: '2' }, Minifeed: { slot: null } },
  });
  const pixel = await findPixel(cell(2));
  await pixel().toBe(siteColor);

  await call('NavigationService', 'navigate', 'LayoutEditor');
  await pixel().not.toBe(siteColor);
  await zone(2).getByRole('textbox').fill('');
  await button('Save Changes').click();
  await cell(2).getByText('Give this website an address').waitFor();
  await call('LayoutService', 'setCurrentTab', 'default');
});

test('studio mode changes the live picture only with "Transition"', async () => {
  await page.getByRole('menuitem', { name: 'Studio Mode' }).click();
  const live = await Preview.find(studio, '#horizontal-display-studio');
  const edited = await Preview.find(studio);
  await edited.shows(960, 540, red);
  await evaluate(`void sm.getResource('ScenesService').createScene('Empty', { makeActive: true })`);
  await edited.shows(960, 540, black);
  await live.shows(960, 540, red);
  await button('Transition').click();
  await live.shows(960, 540, black);
  await page.getByRole('menuitem', { name: 'Studio Mode' }).click();
  await page.locator('#horizontal-display-studio').waitFor({ state: 'detached' });
});

test.each([
  { side: 'right', leftDock: false, outwards: -60 },
  { side: 'left', leftDock: true, outwards: 60 },
])('the dock opens at the $side, and follows its bar', async ({ leftDock, outwards }) => {
  await call('CustomizationService', 'setSettings', { leftDock, livedockSize: 400 });
  const dock = page.getByRole('complementary', { name: 'Live Dock' });
  const readWidth = async () => (await boxOf(dock)).width;
  await button('Open the live dock').click();
  await poll(readWidth).toBe(400);
  await pull(dock.locator('+ [role=separator]'), outwards, 0);
  await poll(readWidth).toBe(460);
  await page.mouse.up();
  await poll(() => evaluate(`sm.getResource('CustomizationService').state.livedockSize`)).toBe(460);
  await button('Close the live dock').click();
  await poll(readWidth).toBe(20);
});

test('three notifications pass through the footer in order', async () => {
  const messages = ['First', 'Second', 'Third'];
  await evaluate(`{
    globalThis.passed = new Set();
    const line = document.querySelector('footer [role=status]');
    new MutationObserver(() => passed.add(line.textContent.trim()))
      .observe(line, { childList: true, subtree: true, characterData: true });
  }`);
  for (const message of messages) {
    await call('NotificationsService', 'push', { message, lifeTime: 500 });
  }
  await poll(() => evaluate('[...passed].filter(Boolean)')).toEqual(messages);
});

test('an element that fails says so in its own cell', async () => {
  await call('LayoutService', 'addTab', 'Broken', 'icon-lock');
  const noText = 5;
  await call('LayoutService', 'setSlots', {
    Display: { slot: '1' },
    Browser: { slot: '2', src: noText },
  });
  await cell(2).getByText('Something went wrong').waitFor();
  expect(await cell(1).locator('canvas').isVisible()).toBe(true);
  expect(await page.getByText('REC', { exact: true }).isVisible()).toBe(true);
  await call('LayoutService', 'removeCurrentTab');
});

test('a hundred changes of page and scene leave nothing behind, and an idle window makes no calls', async () => {
  await evaluate(`{
    globalThis.calls = [];
    globalThis.alive = { display: 0, meter: 0, timer: new Set() };
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (message, ...more) {
      const [, method] = /"method":"(\\w+)"/.exec(message) ?? [];
      if (method) calls.push(method);
      alive.display += { createOBSDisplay: 1, destroyOBSDisplay: -1 }[method] ?? 0;
      alive.meter += { subscribeVolmeter: 1, unsubscribeVolmeter: -1 }[method] ?? 0;
      postMessage.call(this, message, ...more);
    };
    const { setInterval: set, clearInterval: clear } = globalThis;
    globalThis.setInterval = (...args) => { const id = set(...args); alive.timer.add(id); return id; };
    globalThis.clearInterval = id => { alive.timer.delete(id); clear(id); };
  }`);
  const readAlive = () => evaluate('({ ...alive, timer: alive.timer.size })');
  const leave = async () => {
    await call('NavigationService', 'navigate', 'LayoutEditor');
    await button('Add Tab').waitFor();
  };
  const scenes = await evaluate<string[]>(`sm.getResource('ScenesService').state.displayOrder`);
  await leave();
  const before = await readAlive();
  expect(before).toMatchObject({ display: -1 });
  for (let round = 0; round < 25; round++) {
    await call('NavigationService', 'navigate', 'Studio');
    await cell(1).waitFor();
    for (const id of scenes) await call('ScenesService', 'makeSceneActive', id);
    await leave();
  }
  await poll(readAlive).toEqual(before);
  await call('NavigationService', 'navigate', 'Studio');
  await poll(async () => page.workers().filter(each => each.url().includes('painter')).length).toBe(
    1,
  );
  await poll(async () => {
    await evaluate('calls = []');
    await sleep(2500);
    return evaluate('calls');
  }).toEqual([]);
});

test('a minimized window gets no pictures, and the newest when it is back', async () => {
  const scenes = await evaluate<string[]>(`sm.getResource('ScenesService').state.displayOrder`);
  const preview = await Preview.find(studio);
  await preview.shows(960, 540, black);
  const painter = page.workers().find(worker => worker.url().includes('painter'))!;
  await painter.evaluate(() => {
    const { prototype } = OffscreenCanvasRenderingContext2D;
    const paint = prototype.putImageData as (picture: ImageData, ...place: number[]) => void;
    prototype.putImageData = function (picture: ImageData, ...place: number[]) {
      performance.mark('painted');
      paint.call(this, picture, ...place);
    };
  });
  /** Of a transition, which has a new one for every frame. */
  async function countPictures() {
    await painter.evaluate(() => performance.clearMarks());
    await call('ScenesService', 'makeSceneActive', scenes.reverse()[1]);
    await sleep(400);
    return painter.evaluate(() => performance.getEntriesByName('painted').length);
  }
  await poll(countPictures).toBeGreaterThan(0);
  const { xdotool } = screenOf(display);
  const window = await xdotool('getactivewindow');
  await xdotool('windowminimize', window);
  await poll(countPictures).toBe(0);

  await fillScene(0xffff0000);
  await xdotool('windowactivate', '--sync', window);
  await preview.shows(960, 540, [0, 0, 255]);
});

/** With that width for each row, none of their elements is too small. */
const rowLayouts = [ELayout.Default, ELayout.Classic, ELayout.FourByFour, ELayout.Pyramid];

test('in the smallest window nothing overlaps, in any layout', async () => {
  const { xdotool } = screenOf(display);
  await xdotool('getactivewindow', 'windowsize', 800, 600);
  await poll(() => evaluate('[innerWidth, innerHeight]')).toEqual([800, 600]);
  const elements = ['Display', 'Minifeed', 'Scenes', 'Sources', 'Mixer', 'LegacyEvents'];
  const slots = Object.fromEntries(elements.map((name, at) => [name, { slot: `${at + 1}` }]));
  const window = { x: 0, y: 0, width: 800, height: 600 };
  for (const layout of Object.values(ELayout)) {
    await call('LayoutService', 'changeLayout', layout);
    await call('LayoutService', 'setSlots', slots);
    await cell(1).locator('canvas').waitFor();
    const parts = await page.locator('[data-slot], footer button:visible').all();
    const boxes = await Promise.all(parts.map(boxOf));
    for (const [index, box] of boxes.entries()) {
      expect(overlap(box, window), layout).toBeCloseTo(box.width * box.height, 0);
      for (const other of boxes.slice(0, index))
        expect(overlap(box, other), layout).toBeLessThan(50);
    }
    if (rowLayouts.includes(layout)) await poll(() => page.getByText('too small').count()).toBe(0);
    await page.getByText('REC', { exact: true }).click({ trial: true });
  }
});
