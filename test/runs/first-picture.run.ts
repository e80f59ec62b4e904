import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { showExampleScene } from 'test/helpers/example-scene';
import { type Color, Preview } from 'test/helpers/preview';
import { screenOf } from 'test/helpers/screen';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;
let preview: Preview;
let removeFiles = () => {};

beforeAll(async () => {
  display = await startDisplay();
  studio = new RunningStudio({ environment: display.environment });
  preview = await Preview.find(studio);
  removeFiles = await showExampleScene(studio);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
  removeFiles();
});

const blue: Color = [42, 70, 112];
/** Three fifths of the card's colour over the blue. */
const card: Color = [22, 41, 62];
const mark: Color = [255, 155, 60];

const evaluate = <T>(expression: string) => studio.evaluate<T>('main', expression);

const readCard = () =>
  evaluate<{ x: number; y: number; scale: number; isSelected: boolean }>(`(() => {
    const items = sm.getResource('ScenesService').views.activeScene.getItems();
    const { id, transform: { position, scale } } = items.find(({ name }) => name === 'Card');
    const { selectedIds } = sm.getResource('SelectionService').state;
    return { ...position, scale: scale.x, isSelected: selectedIds.join() === id };
  })()`);

const isDragging = () =>
  evaluate<boolean>(`sm.getResource('EditorService').state.changingPositionInProgress`);

const cardIs = (expected: Partial<Awaited<ReturnType<typeof readCard>>>) =>
  expect.poll(readCard, { timeout: 10_000 }).toMatchObject(expected);

test('the preview shows a colour, a text, a picture with alpha and a playing video', async () => {
  await preview.shows(400, 400, blue);
  await preview.shows(1000, 930, card);
  await preview.shows(177, 862, [255, 255, 255]); // in the stem of the F
  const colors = new Set<string>();
  await waitFor('three pictures of the video', async () => {
    colors.add(String(await preview.colorAt(900, 140)));
    return colors.size >= 3;
  });
});

test('a click selects, and shows the handles', async () => {
  await preview.click(400, 400);
  await cardIs({ isSelected: false });
  await preview.shows(1095, 955, card);
  await preview.click(1000, 930);
  await cardIs({ isSelected: true });
  await preview.shows(1100, 960, mark);
});

test('a drag moves an item, which snaps to the edges of the canvas', async () => {
  await preview.drag([1000, 930], [905, 530]);
  await cardIs({ x: 0, isSelected: true });
  await expect.poll(isDragging).toBe(false);
  await preview.shows(800, 530, card);
  await preview.shows(1000, 930, blue);
});

test('a handle resizes, in proportion', async () => {
  const { y } = await readCard();
  await preview.drag([1000, y + 220], [500, y + 110]);
  await expect.poll(async () => (await readCard()).scale).toBeCloseTo(0.5, 1);
  await preview.shows(700, y + 85, blue);
  await preview.shows(450, y + 85, card);
});

test('the arrow keys nudge; undo and redo go back and forth', async () => {
  const { keyboard } = preview.page;
  const before = await readCard();
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowDown']) await keyboard.press(key);
  await cardIs({ x: before.x + 2, y: before.y + 1 });
  await evaluate(
    `sm.getResource('MessageBoxesService').actions.show({ title: '', message: 'Wait' })`,
  );
  await preview.page.getByRole('dialog').getByRole('button', { name: 'OK' }).focus();
  for (const key of ['ArrowRight', 'Enter']) await keyboard.press(key);
  await preview.page.getByRole('dialog').waitFor({ state: 'hidden' });
  await cardIs({ x: before.x + 2, y: before.y + 1 });

  const steps = await evaluate<number>(
    `sm.getResource('EditorCommandsService').state.undoMetadata.length`,
  );
  const itemsAdded = 4;
  for (let step = steps; step > itemsAdded; step--) await keyboard.press('Control+z');
  await cardIs({ x: 100, y: 740, scale: 1 });
  await preview.shows(1000, 930, card);
  await keyboard.press('Control+y');
  await cardIs({ x: 0, scale: 1 });
  await preview.shows(1000, 930, blue);
});

test('Escape puts back what is dragged, and a minimized window lets go of it', async () => {
  const { mouse, keyboard } = preview.page;
  const { xdotool } = screenOf(display);
  const before = await readCard();
  const startDrag = async () => {
    const { x, y } = preview.toPage(500, before.y + 100);
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + 50, y - 50, { steps: 5 });
    await expect.poll(isDragging).toBe(true);
  };
  await startDrag();
  await keyboard.press('Escape');
  await cardIs(before);
  await mouse.up();
  await startDrag();
  const window = await xdotool('getactivewindow');
  await xdotool('windowminimize', window);
  await expect.poll(isDragging).toBe(false);
  await mouse.up();
  await xdotool('windowactivate', '--sync', window);
});

test('a drag goes on outside of the preview, and ends there', async () => {
  const { mouse } = preview.page;
  const { y } = await readCard();
  const start = preview.toPage(500, y + 100);
  await mouse.move(start.x, start.y);
  await mouse.down();
  await mouse.move(start.x, 5, { steps: 5 });
  await mouse.up();
  await mouse.move(start.x, start.y, { steps: 5 });
  await expect.poll(async () => preview.toPage(0, (await readCard()).y + 100).y).toBeCloseTo(5, -1);
  await expect.poll(isDragging).toBe(false);
});

test('a new scene is named in the dialog window', async () => {
  await evaluate(`sm.getResource('ScenesService').actions.showNameScene()`);
  const dialog = await studio.page('child');
  const field = dialog.locator('input:focus');
  await field.waitFor();
  await dialog.keyboard.press('Backspace');
  await dialog.keyboard.press('Enter');
  await dialog.getByText('The field is required').waitFor();
  await dialog.keyboard.type('Break');
  // A hasty user presses twice.
  await Promise.all(['Enter', 'Enter'].map(key => dialog.keyboard.press(key)));
  await expect
    .poll(() => evaluate(`sm.getResource('ScenesService').views.activeScene.name`))
    .toBe('Break');
  await preview.shows(400, 400, [0, 0, 0]);
  expect(await evaluate(`sm.getResource('ScenesService').views.scenes.length`)).toBe(2);
});

test('a theme changes the colours of both windows and around the preview', async () => {
  const readColors = () =>
    Promise.all(
      ['main', 'child'].map(id =>
        studio.evaluate(id, `getComputedStyle(document.querySelector('.main')).backgroundColor`),
      ),
    );
  await preview.shows(-4, -4, [11, 22, 29]);
  await evaluate(`sm.getResource('CustomizationService').actions.setTheme('day-theme')`);
  await preview.shows(-4, -4, [227, 232, 235]);
  await expect.poll(readColors).toEqual(Array(2).fill('rgb(245, 248, 250)'));
});
