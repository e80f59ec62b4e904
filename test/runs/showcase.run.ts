import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { decode, encode } from 'fast-png';
import type { Page } from 'playwright-core';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox, dropFiles } from 'test/helpers/editor';
import { Preview } from 'test/helpers/preview';
import { ProgramWindow } from 'test/helpers/program-window';
import { screenOf } from 'test/helpers/screen';
import { chooseInShowcase, openShowcase } from 'test/helpers/showcase';
import { RunningStudio } from 'test/helpers/studio';
import { PlayedPortal } from 'test/stand-ins/portal';
import { ScreenFiles } from 'test/stand-ins/screen-files';
import type { Area } from 'util/rect';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;
let preview: Preview;
let dialog: Page;

beforeAll(async () => {
  display = await startDisplay('2400x1080');
  const addScreen = (...args: string[]) =>
    execFileSync('xrandr', ['--setmonitor', ...args], { env: display.environment });
  addScreen('left', '1600/400x1080/270+0+0', 'screen');
  addScreen('right', '800/200x600/150+1600+0', 'none');
  studio = new RunningStudio({ environment: display.environment });
  preview = await Preview.find(studio);
  dialog = await studio.page('child');
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
});

const soon = <T>(read: () => Promise<T> | T) => expect.poll(read, { timeout: 15_000 });
const button = (name: string) => dialog.getByRole('button', { name, exact: true });
const isPressed = (name: string) => soon(() => button(name).getAttribute('aria-pressed'));
const readAll = (selector: string, property: string) =>
  studio.evaluate(
    'child',
    `[...document.querySelectorAll('${selector}')].map(one => one.${property})`,
  );
const call = <T>(service: string, code: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}Service').${code}`);
const itemNames = () => call('Scenes', 'views.activeScene.getItems().map(item => item.name)');
const command = (...args: unknown[]) =>
  call<string>(
    'EditorCommands',
    `actions.return.executeCommand(...${JSON.stringify(args)}).then(made => made?.sourceId ?? made)`,
  );
const addItem = async (name: string, type: string, settings: object, options = {}) =>
  command(
    'CreateNewItemCommand',
    await call('Scenes', 'views.activeSceneId'),
    name,
    type,
    settings,
    options,
  );

async function goToNewScene(name: string) {
  const id = await command('CreateSceneCommand', name);
  await call('Scenes', `makeSceneActive('${id}')`);
  return id;
}

async function openProgram(title: string, colour: number, place: Partial<Area> = {}) {
  const window = await ProgramWindow.open(display.name, { windowClass: title, title, colour });
  onTestFinished(() => window.close());
  window.place(place);
  return window;
}

test('a source is found, named and added once; the next time it is offered again', async () => {
  await openShowcase(studio);
  await dialog.getByRole('complementary', { name: 'Media File' }).waitFor();
  await dialog.keyboard.type('background');
  await button('Media File').first().waitFor({ state: 'detached' });
  await isPressed('Color Block').toBe('true');
  await dialog.keyboard.press('Enter');

  const field = dialog.getByLabel('Please enter the name of the source');
  await soon(() => field.inputValue()).toBe('Color Block');
  await field.fill('');
  await button('Add Source').click();
  await dialog.getByText('The field is required').waitFor();
  await field.fill('Color Block');
  await studio.evaluate(
    'child',
    `for (const _ of [1, 2]) document.querySelector('.ant-btn-primary').click()`,
  );
  await dialog.getByText('Settings for Color Block').waitFor();
  await button('Add Source').waitFor({ state: 'detached' });
  await soon(itemNames).toEqual(['Color Block']);

  await chooseInShowcase(studio, 'Color Block');
  await dialog.getByRole('switch').click();
  expect(await field.inputValue()).toBe('Color Block (1)');
  await dialog.getByRole('switch').click();
  await dialog.getByRole('menuitem', { name: 'Color Block' }).waitFor();
  await button('Add Source').dblclick();
  await soon(() => call('Windows', 'state.child.isShown')).toBe(false);
  expect(await itemNames()).toEqual(['Color Block', 'Color Block']);
});

test('what cannot be added says why', async () => {
  const inner = await goToNewScene('Inner');
  await command('CreateExistingItemCommand', await goToNewScene('Outer'), inner);
  await call('Scenes', `makeSceneActive('${inner}')`);
  await chooseInShowcase(studio, 'Scene');
  expect(await readAll('[role=menuitem]', 'textContent')).toEqual(['Scene', 'Outer']);
  await dialog.getByRole('menuitem', { name: 'Outer' }).click();
  await button('Add Source').click();
  await dialog.getByRole('dialog').getByText('already contains your current scene').waitFor();
  await dialog.keyboard.press('Escape');

  await call('Sources', `showAddSource('ndi_source', { propertiesManager: 'default' })`);
  await dialog.getByRole('textbox').fill('Feed');
  await dialog.keyboard.press('Enter');
  await dialog.getByRole('alert').getByText('"ndi_source" could not be created').waitFor();
  expect(await itemNames()).toEqual([]);
});

test('a window is chosen by its tile and stays whole; a game is found by itself', async () => {
  await goToNewScene('Capture');
  const notes = await openProgram('Notes', 0x2060e0, { x: 1700, y: 100 });
  await openProgram('Cover', 0xe0e020, { x: 1650, y: 50, width: 600, height: 500 });
  await chooseInShowcase(studio, 'Screen Capture');
  await button('Add Source').click();

  await button('Notes').click();
  await isPressed('Notes').toBe('true');
  const address = await button('Notes').locator('img').first().getAttribute('src');
  const { data } = decode(Buffer.from(address!.split(',')[1], 'base64'));
  expect([...data.slice(0, 3)]).toEqual([0x20, 0x60, 0xe0]);
  await preview.shows(80, 45, [0x20, 0x60, 0xe0]);
  await preview.shows(350, 250, [0, 0, 0]);
  notes.place({ width: 400, height: 300 });
  await preview.shows(350, 250, [0x20, 0x60, 0xe0]);

  await button('Screen 2').click();
  await preview.shows(350, 250, [0xe0, 0xe0, 0x20]);
  await button('Show Additional Settings').click();
  await dialog.getByLabel('Capture Cursor').click();
  await soon(() =>
    call('Scenes', 'views.activeScene.getItems()[0].getSource().getSettings().capture_cursor'),
  ).toBe(false);
  await call('EditorCommands', 'undo()');
  await soon(() => dialog.getByLabel('Capture Cursor').isChecked()).toBe(true);
  await dialog.keyboard.press('Escape');

  await button('Automatic').click();
  await isPressed('Automatic').toBe('true');
  await button('Done').click();
  const game = await openProgram('Racer', 0x10c040, { x: 1700, y: 100 });
  game.fillScreen();
  // The dialog hands the focus to the main window as it closes, which can be after the game came.
  const player = setInterval(() => game.activate().catch(() => {}), 500);
  onTestFinished(() => clearInterval(player));
  await preview.shows(700, 500, [0x10, 0xc0, 0x40]);
});

/** Its ground turns green when the field and the slider hold what the test enters. */
const form = `<body style="margin: 0; background: #c00000" oninput="check()">
  <input id="field" style="position: fixed; left: 0; top: 0; width: 400px; height: 100px">
  <input id="slider" type="range" value="0" style="position: fixed; left: 0; top: 200px; width: 400px; height: 40px">
  <script>
    function check() {
      if (field.value === 'Hello' && slider.value === '100') document.body.style.background = '#00c000';
    }
    onmouseup = ({ target }) => target === slider && fetch('/released');
  </script>`;

test('a page is typed into, corrected and dragged through "Interact"', async () => {
  const paths: unknown[] = [];
  const server = createServer(({ url }, response) => {
    paths.push(url);
    response.setHeader('content-type', 'text/html').end(form);
  });
  onTestFinished(() => void server.close().closeAllConnections());
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  await goToNewScene('Page');
  const sourceId = await addItem('Form', 'browser_source', { url, width: 400, height: 400 });
  await preview.shows(200, 350, [0xc0, 0, 0]);

  await call('Sources', `showInteractWindow('${sourceId}')`);
  await dialog.getByRole('application').locator('canvas').waitFor();
  await soon(() => studio.evaluate('child', '[innerWidth, innerHeight]')).toEqual([800, 600]);
  const area = (await dialog.getByRole('application').boundingBox())!;
  const scale = area.height / 400;
  const at = (x: number, y: number) =>
    [area.x + area.width / 2 + (x - 200) * scale, area.y + y * scale] as const;
  const { mouse, keyboard } = dialog;
  await mouse.click(...at(200, 50));
  await keyboard.type('Hellp');
  await keyboard.press('Backspace');
  await keyboard.type('o');
  await mouse.move(...at(8, 220));
  await mouse.down();
  await mouse.move(...at(420, 220), { steps: 5 });
  await preview.shows(200, 350, [0, 0xc0, 0]);
  // Over the title bar, where the picture isn't.
  await mouse.move(400, 5);
  await mouse.up();
  await soon(() => paths).toContain('/released');
});

test('a custom icon offers the pictures of its folder, by name', async () => {
  const folder = join(studio.folder, 'icons');
  mkdirSync(join(folder, 'old.png'), { recursive: true });
  writeFileSync(join(folder, 'licence.txt'), '');
  for (const [name, grey] of Object.entries({ '10.png': 200, '2.PNG': 100 })) {
    const data = new Uint8Array(200 * 200 * 3).fill(grey);
    writeFileSync(join(folder, name), encode({ width: 200, height: 200, channels: 3, data }));
  }
  await goToNewScene('Icon');
  const sourceAddOptions = {
    propertiesManager: 'iconLibrary',
    propertiesManagerSettings: { folder },
  };
  const sourceId = await addItem('Icon', 'image_source', {}, { sourceAddOptions });
  await call('Sources', `showSourceProperties('${sourceId}')`);
  await button('10.png').click();
  await isPressed('10.png').toBe('true');
  await preview.shows(100, 100, [200, 200, 200]);
  expect(await readAll('button[aria-pressed]', 'title')).toEqual(['2.PNG', '10.png']);
  await button('Done').click();
});

test('a projector fills the second screen, comes back with Escape and ends with its scene', async () => {
  const screen = screenOf(display);
  const sceneId = await goToNewScene('Audience');
  await addItem('Ground', 'color_source', { color: 0xff8040c0, width: 1920, height: 1080 });
  const windowId = await call<string>('Projector', `createProjector(0, '${sceneId}')`);
  const outputId = await call<string>('Projector', 'createProjector(0)');
  await call('Windows', `closeChildWindow()`);
  const page = await studio.page(windowId);
  await studio.page(outputId);
  const bounds = () => call<Area>('Windows', `getWindowBounds('${windowId}')`);
  await page.getByRole('button', { name: 'Fullscreen Display 1: 1600x1080' }).waitFor();
  const before = await bounds();

  await page.getByRole('button', { name: 'Fullscreen Display 2: 800x600' }).click();
  await soon(bounds).toEqual({ x: 1600, y: 0, width: 800, height: 600 });
  await screen.at(1602, 80).toBe('#c04080');
  await screen.at(2396, 520).toBe('#c04080');
  await screen.at(2000, 10).toBe('#000000');

  await screen.click(2000, 300);
  await soon(() => call('Windows', `isFocused('${windowId}')`)).toBe(true);
  await screen.xdotool('key', 'Escape');
  await soon(bounds).toEqual(before);

  // Other previews end at a width of 1280.
  await page.getByRole('button', { name: 'Fullscreen Display 1' }).click();
  await soon(() => page.locator('canvas').getAttribute('width')).toBe('1600');

  await command('RemoveSceneCommand', sceneId);
  await soon(async () => Object.keys(await call('Windows', 'state'))).toEqual([
    'main',
    'child',
    outputId,
  ]);
});

test('a Wayland desktop is asked what to capture; its files are refused with another way', async () => {
  await studio.closeAndRemoveData();
  const portal = await PlayedPortal.start();
  onTestFinished(() => portal.stop());
  const screens = new ScreenFiles();
  screens.set(1, { width: 1920, height: 1080, colour: 0x3366cc });
  portal.screen = 1;
  const session = { ...screens.environment, WAYLAND_DISPLAY: 'wayland-0' };
  studio = new RunningStudio({
    environment: { ...display.environment, ...session },
    sessionBus: portal.environment.DBUS_SESSION_BUS_ADDRESS,
  });
  preview = await Preview.find(studio);
  dialog = await chooseInShowcase(studio, 'Screen Capture');
  await button('Add Source').click();

  const tile = 'Screen or window…';
  portal.answer = 'no';
  await button(tile).click();
  await soon(() => portal.questions).toBe(1);
  await soon(() => button(tile).isEnabled()).toBe(true);
  await isPressed(tile).toBe('false');
  portal.answer = 'yes';
  await button(tile).click();
  await isPressed(tile).toBe('true');
  await preview.shows(960, 540, [0x33, 0x66, 0xcc]);
  await call('EditorCommands', 'undo()');
  await isPressed(tile).toBe('false');

  await dropFiles(preview.page, [], preview.toPage(900, 900));
  await answerBox(dialog, 'Choose them with "Add Source"', 'OK');
});

test('without a display the picker says so', async () => {
  await studio.closeAndRemoveData();
  studio = new RunningStudio();
  await Preview.find(studio);
  dialog = await chooseInShowcase(studio, 'Screen Capture');
  await button('Add Source').click();
  await dialog.getByRole('alert').getByText('needs a display').waitFor();
});
