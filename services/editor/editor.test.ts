import type { TcpServerService } from 'services/api/tcp-server';
import type { CustomizationService } from 'services/customization';
import type { EditorCommandsService } from 'services/editor-commands';
import type { Scene, SceneItem } from 'services/scenes';
import { findDifferences } from 'services/scenes/consistency.fixture';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { WindowsService } from 'services/windows';
import type { Point } from 'util/item-geometry';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EditorMouseEvent, EditorService } from './index';

let studio: Studio;
let editor: EditorService;
let commands: EditorCommandsService;
let scene: Scene;

beforeAll(async () => {
  studio = await startStudio(() => [
    import('services/api/external-api'),
    import('services/api/tcp-server'),
    import('services/customization'),
    import('services/editor'),
    import('services/editor-commands'),
  ]);
  editor = studio.getService('EditorService');
  commands = studio.getService('EditorCommandsService');
});

/** Of the previews, which have a border of ten pixels. */
let scale: number;

function showPreviews(newScale: number, display: CanvasDisplay = 'horizontal') {
  scale = newScale;
  studio.dualOutput.toggleDualOutputMode(display === 'vertical');
  studio.dualOutput.toggleDisplay(true, display);
  const border = { x: 10, y: 10 };
  const region = { ...border, width: 1920 * scale, height: 1080 * scale };
  editor.handleOutputResize(region, 'horizontal');
  const narrowRegion = { ...border, width: 720 * scale, height: 1280 * scale };
  editor.handleOutputResize(narrowRegion, 'vertical');
}

beforeEach(() => {
  showPreviews(0.5);
  scene = studio.scenes.createScene('Scene', { makeActive: true });
});

afterEach(() => {
  // Nothing here has a partner.
  studio.dualOutput.toggleDualOutputMode(false);
  expect(findDifferences(studio)).toEqual([]);
  expect(editor.state.changingPositionInProgress).toBe(false);
});

function add(name: string, x: number, y: number, display?: CanvasDisplay): SceneItem {
  const settings = { width: 400, height: 200 };
  const initialTransform = { position: { x, y } };
  return scene.createAndAddSource(name, 'color_source', settings, {
    initialTransform,
    select: false,
    display,
  });
}

const selected = () =>
  studio.selection.views.globalSelection
    .getNodes()
    .map(({ name }) => name)
    .join(' ');

type EventPart = Partial<EditorMouseEvent>;

/** Over a point of the canvas. The preview lies somewhere on the page. */
function at(x: number, y: number, more: EventPart = {}): EditorMouseEvent {
  const offset = { offsetX: 10 + x * scale, offsetY: 10 + y * scale };
  return {
    ...offset,
    pageX: offset.offsetX + 300,
    pageY: offset.offsetY + 50,
    altKey: false,
    ctrlKey: false,
    shiftKey: false,
    metaKey: false,
    button: 0,
    buttons: 0,
    display: 'horizontal',
    ...more,
  };
}

function click(x: number, y: number, more: EventPart = {}) {
  editor.handleMouseDown(at(x, y, { buttons: 1, ...more }));
  editor.handleMouseUp(at(x, y, more));
}

type Points = [x: number, y: number][];

function drag([start, ...path]: Points, more: EventPart = {}) {
  editor.handleMouseDown(at(...start, { buttons: 1, ...more }));
  const answers = path.map(point => editor.handleMouseMove(at(...point, { buttons: 1, ...more })));
  editor.handleMouseUp(at(...path.at(-1)!, more));
  return answers;
}

test('a click selects what is on top, and the next one what lies below', () => {
  add('C', 200, 100);
  add('B', 100, 50).setLocked(true);
  add('A', 0, 0);
  click(300, 150);
  expect(selected()).toBe('A');
  click(300, 150);
  expect(selected()).toBe('C');
  click(300, 150);
  expect(selected()).toBe('A');
  click(550, 250, { ctrlKey: true });
  expect(selected()).toBe('A C');
  click(300, 150, { ctrlKey: true });
  expect(selected()).toBe('C');
  click(300, 150, { button: 2 });
  expect(selected()).toBe('C');
  click(10, 10, { button: 2 });
  expect(selected()).toBe('A');
  click(1000, 1000, { button: 2 });
  expect(selected()).toBe('A');
  click(150, 240);
  expect(selected()).toBe('');
});

test('clicks reach items and their folders', () => {
  const folder = scene.createFolder('F');
  folder.add(add('B', 900, 0).id);
  folder.add(add('A', 0, 0).id);
  click(10, 10);
  expect(selected()).toBe('A');
  editor.handleMouseDblClick(at(10, 10));
  expect(selected()).toBe('F A B');

  const customization = studio.getService<CustomizationService>('CustomizationService');
  customization.setSettings({ folderSelection: true });
  click(10, 10);
  expect(selected()).toBe('F A B');
  editor.handleMouseDblClick(at(10, 10));
  expect(selected()).toBe('A');
  customization.setSettings({ folderSelection: false });
});

test('a drag takes the item along from where the button went down', () => {
  const item = add('A', 100, 100);
  commands.clear();
  editor.handleMouseMove(at(150, 150));
  expect(editor.state.cursor).toBe('-webkit-grab');
  editor.handleMouseDown(at(150, 150, { buttons: 1 }));
  // The hand isn't quite still.
  editor.handleMouseMove(at(152, 152, { buttons: 1 }));
  expect([item.transform.position, selected()]).toEqual([{ x: 100, y: 100 }, '']);

  // One jump, far away from the item.
  editor.handleMouseMove(at(950, 750, { buttons: 1 }));
  expect([item.transform.position, selected()]).toEqual([{ x: 900, y: 700 }, 'A']);
  expect(editor.state).toEqual({
    cursor: '-webkit-grabbing',
    changingPositionInProgress: true,
  });
  // The last move is overtaken by the end of the drag, and changes nothing any more.
  editor.handleMouseUp(at(750, 650));
  editor.handleMouseMove(at(450, 650, { buttons: 1 }));
  expect(item.transform.position).toEqual({ x: 700, y: 600 });
  expect(commands.state.undoMetadata).toEqual([{ description: 'Move A' }]);
  commands.undo();
  expect(item.transform.position).toEqual({ x: 100, y: 100 });
});

test('a drag needs something under the pointer when the button goes down', () => {
  const item = add('A', 100, 100);
  drag([
    [800, 800],
    [150, 150],
    [700, 700],
  ]);
  editor.handleMouseEnter(at(150, 150, { buttons: 1 }));
  editor.handleMouseMove(at(150, 150, { buttons: 1 }));
  editor.handleMouseMove(at(300, 300, { buttons: 1 }));
  expect(item.transform.position).toEqual({ x: 100, y: 100 });
});

test('what is selected moves together, but for what is locked', () => {
  const locked = add('Locked', 0, 800);
  const [low, high] = [add('Low', 100, 100), add('High', 110, 110)];
  const folder = scene.createFolder('F');
  folder.add(low.id);
  locked.setLocked(true);
  studio.selection.select([locked, folder]);
  const positions = () => [locked, low, high].map(({ transform }) => transform.position.x);
  // From under the item that lies above it.
  drag(
    [
      [200, 200],
      [300, 200],
    ],
    { ctrlKey: true },
  );
  expect(positions()).toEqual([0, 200, 110]);
  click(1900, 1000);
  drag([
    [120, 120],
    [520, 120],
  ]);
  expect([positions(), selected()]).toEqual([[0, 200, 510], 'High']);
});

test('a dragged item snaps, unless Ctrl is held', () => {
  const other = add('Other', 1000, 500);
  const item = add('A', 100, 100);
  // 8 pixels of the preview are 16 of the canvas.
  const end = (x: number, y: number, more?: EventPart) => {
    item.setTransform({ position: { x: 100, y: 100 } });
    drag(
      [
        [150, 150],
        [x + 50, y + 50],
      ],
      more,
    );
    return item.transform.position;
  };
  expect(end(12, 300)).toEqual({ x: 0, y: 300 });
  expect(end(610, 450)).toEqual({ x: 600, y: 450 });
  expect(end(12, 300, { ctrlKey: true })).toEqual({ x: 12, y: 300 });
  // Nobody sees there what lies on the other canvas.
  other.setDisplay('vertical');
  expect(end(610, 450)).toEqual({ x: 610, y: 450 });
});

test('the mouse passes through what is hidden', () => {
  const [screen, logo] = [add('Screen', 0, 0), add('Logo', 100, 100)];
  const camera = add('Camera', 100, 100);
  const folder = scene.createFolder('F');
  for (const { id } of [screen, logo]) folder.add(id);
  screen.setVisibility(false);
  camera.setVisibility(false);
  const positions = () => [screen, logo, camera].map(({ transform }) => transform.position.x);

  for (const button of [0, 2]) {
    camera.select();
    click(150, 150, { button });
    expect(selected()).toBe('Logo');
  }
  // Neither by its handle nor along with the selection; nor does the logo snap to it.
  camera.select();
  drag([
    [105, 105],
    [515, 105],
  ]);
  expect([positions(), selected()]).toEqual([[410, 510, 100], 'F Logo Screen']);
});

test('a handle resizes all that is selected, and crops one item with Alt or Ctrl', () => {
  const [a, b] = [add('A', 0, 0), add('B', 400, 200)];
  commands.clear();
  studio.selection.select([a, b]);
  editor.handleMouseMove(at(800, 400));
  expect(editor.state.cursor).toBe('nwse-resize');
  const pull = (more: EventPart) =>
    drag(
      [
        [800, 400],
        [1200, 400],
      ],
      more,
    );
  pull({});
  expect([a, b].map(item => item.getBoundingRect())).toMatchObject([
    { x: 0, width: 600, height: 300 },
    { x: 600, y: 300, width: 600 },
  ]);
  commands.undo();
  pull({ shiftKey: true });
  expect(b.getBoundingRect()).toMatchObject({ x: 600, y: 200, width: 600, height: 200 });
  commands.undo();

  for (const key of ['altKey', 'ctrlKey']) {
    drag(
      [
        [400, 300],
        [502, 300],
      ],
      { [key]: true },
    );
    expect([a.transform.crop.left, b.transform.crop.left]).toEqual([0, 100]);
    expect(b.transform.position).toEqual({ x: 500, y: 200 });
    expect(commands.nextUndoDescription).toBe('Crop B');
    commands.undo();
  }
  // There is no saying which side a corner crops.
  drag(
    [
      [800, 400],
      [700, 300],
    ],
    { altKey: true },
  );
  expect([commands.nextUndo, b.transform.position]).toEqual([undefined, { x: 400, y: 200 }]);
});

/** Each selects items, and answers whose lower right corner is pulled and which point stays. */
const layouts: Record<string, (display: CanvasDisplay) => [SceneItem, Point]> = {
  'one item': display => {
    const item = add('A', 50, 300, display);
    item.select();
    return [item, { x: 50, y: 300 }];
  },
  'the left one of two': display => {
    const [left, right] = [add('Left', 50, 300, display), add('Right', 600, 350, display)];
    studio.selection.select([left, right]);
    return [left, { x: 50, y: 300 }];
  },
  'one in a folder, within a frame': display => {
    const [hidden, frame] = [add('Hidden', 0, 0, display), add('Frame', 20, 20, display)];
    const camera = add('Camera', 200, 300, display);
    hidden.setVisibility(false);
    frame.setTransform({ scale: { x: 1.5, y: 5 } });
    const folder = scene.createFolder('F', { display });
    for (const { id } of [frame, hidden, camera]) folder.add(id);
    folder.select();
    return [camera, { x: 20, y: 20 }];
  },
  'a tilted item': display => {
    const item = add('A', 300, 300, display);
    item.rotate(30);
    item.select();
    return [item, item.getBoundingRect()];
  },
};

const previews = (['horizontal', 'vertical'] as const).flatMap(display =>
  [0.125, 0.5, 1].map(size => ({ display, size })),
);
const pulls = Object.keys(layouts).flatMap(name => previews.map(preview => ({ name, ...preview })));

test.each(pulls)('a pulled handle follows: $name, $display at $size', ({ name, display, size }) => {
  showPreviews(size, display);
  const [item, anchor] = layouts[name](display);
  const findCorner = () => item.getBoundingRect().getOffsetFromOrigin({ x: 1, y: 1 });
  const start = findCorner();
  const way = { x: start.x - anchor.x, y: start.y - anchor.y };
  /** Away from the point that stays, by pixels of the page. */
  const pointAfter = (pixels: number) => {
    const part = pixels / scale / Math.hypot(way.x, way.y);
    return { x: start.x + way.x * part, y: start.y + way.y * part };
  };
  /** The hand took hold a little beside the corner. */
  const beside = ({ x, y }: Point) => at(x + 4 / scale, y + 3 / scale, { buttons: 1, display });
  editor.handleMouseDown(beside(start));
  // A hand that clicks is never quite still.
  for (const [pixels, followed] of [
    [1, 0],
    [3, 3],
    [100, 100],
  ]) {
    editor.handleMouseMove(beside(pointAfter(pixels)));
    const corner = findCorner();
    const expected = pointAfter(followed);
    expect([corner.x, corner.y]).toEqual([
      expect.closeTo(expected.x, 3),
      expect.closeTo(expected.y, 3),
    ]);
  }
  editor.handleMouseUp({ ...beside(pointAfter(100)), buttons: 0 });
});

test.each(previews)('handles leave room to drag: $display at $size', ({ display, size }) => {
  showPreviews(size, display);
  const item = add('A', 100, 300, display);
  item.select();
  /** Over a relative position of the item, or so many pixels of the page further. */
  const cursorAt = (x: number, y: number, further = 0) => {
    const point = item.getBoundingRect().getOffsetFromOrigin({ x, y });
    const { offsetX, offsetY } = at(point.x, point.y);
    const offset = { offsetX: offsetX + further, offsetY: offsetY + further };
    editor.handleMouseMove(at(point.x, point.y, { ...offset, display }));
    return editor.state.cursor;
  };
  expect([-9.1, -8.9, 4.9, 5.1].map(further => cursorAt(0, 0, further))).toEqual([
    'default',
    'nwse-resize',
    'nwse-resize',
    '-webkit-grab',
  ]);
  expect(cursorAt(0.5, 1, 4)).toBe('ns-resize');
  // A small icon.
  item.setTransform({ scale: { x: 0.02 / size, y: 0.02 / size } });
  expect([0.26, 0.5, 0.74].map(position => cursorAt(position, position))).toEqual(
    Array(3).fill('-webkit-grab'),
  );
  expect(cursorAt(0.24, 0.24)).toBe('nwse-resize');
});

test('other programs wait while the mouse moves items, also when it is released elsewhere', () => {
  const tcpServer = studio.getService<TcpServerService>('TcpServerService');
  const stop = vi.spyOn(tcpServer, 'stopRequestsHandling');
  const start = vi.spyOn(tcpServer, 'startRequestsHandling');
  const item = add('A', 100, 100);
  click(150, 150);
  expect(stop).not.toHaveBeenCalled();
  editor.handleMouseDown(at(150, 150, { buttons: 1 }));
  editor.handleMouseMove(at(250, 150, { buttons: 1 }));
  expect([stop.mock.calls, start.mock.calls], 'their events go on').toEqual([[[false]], []]);
  editor.handleMouseEnter(at(500, 500, { buttons: 1 }));
  expect(start).not.toHaveBeenCalled();
  editor.handleMouseMove(at(500, 500));
  expect(start).toHaveBeenCalledOnce();
  editor.handleMouseMove(at(500, 500, { buttons: 1 }));
  expect(item.transform.position.x).toBe(200);

  editor.handleMouseDown(at(250, 150, { buttons: 1 }));
  editor.handleMouseMove(at(350, 150, { buttons: 1 }));
  studio.getService<WindowsService>('WindowsService').mainBlurred.next();
  expect(start).toHaveBeenCalledTimes(2);
});

test('each press of the mouse is undone by itself', () => {
  const item = add('A', 100, 100);
  commands.clear();
  for (const x of [200, 300]) {
    drag([
      [x, 150],
      [x + 100, 150],
    ]);
  }
  commands.undo();
  expect(item.transform.position.x).toBe(200);
  editor.handleMouseDown(at(250, 150, { buttons: 1 }));
  editor.handleMouseMove(at(350, 150, { buttons: 1 }));
  commands.undo();
  editor.handleMouseMove(at(450, 150, { buttons: 1 }));
  editor.handleMouseUp(at(450, 150));
  expect(item.transform.position.x).toBe(400);
  commands.undo();
  expect(item.transform.position.x).toBe(200);
});

test.each([
  { name: 'a drag', start: [300, 200] as const },
  { name: 'a resize', start: [500, 300] as const },
  { name: 'a crop', start: [100, 200] as const, more: { altKey: true } },
])('$name can be cancelled', ({ start: [x, y], more }) => {
  const item = add('A', 100, 100);
  item.select();
  commands.clear();
  commands.executeCommand('MoveItemsCommand', item.getSelection(), { x: 0 });
  const before = item.transform;
  editor.handleMouseDown(at(x, y, { buttons: 1, ...more }));
  for (const by of [30, 60]) editor.handleMouseMove(at(x + by, y, { buttons: 1, ...more }));
  expect(item.transform).not.toEqual(before);
  editor.cancel();
  // The button is still held.
  editor.handleMouseMove(at(x + 90, y, { buttons: 1, ...more }));
  editor.handleMouseUp(at(1500, 900));
  expect([item.transform, selected()]).toEqual([before, 'A']);
  expect([commands.state.undoMetadata.length, commands.nextRedo]).toEqual([1, undefined]);
});

test('a drag ends when another scene is shown, but not with another button', () => {
  const item = add('A', 100, 100);
  const other = studio.scenes.createScene('Other');
  editor.handleMouseDown(at(150, 150, { buttons: 1 }));
  editor.handleMouseMove(at(250, 150, { buttons: 1 }));
  editor.handleMouseDown(at(250, 150, { button: 2, buttons: 3 }));
  editor.handleMouseUp(at(250, 150, { button: 2, buttons: 1 }));
  editor.handleMouseMove(at(350, 150, { buttons: 1 }));
  expect(item.transform.position.x).toBe(300);
  other.makeActive();
  scene = other;
  add('B', 400, 100);
  editor.handleMouseMove(at(450, 150, { buttons: 1 }));
  editor.handleMouseUp(at(450, 150));
  expect([item.transform.position.x, selected()]).toEqual([300, '']);
});

test('a drag ends when studio mode gives the preview another size', () => {
  const item = add('A', 100, 100);
  for (const change of ['enableStudioMode', 'disableStudioMode'] as const) {
    item.setTransform({ position: { x: 100 } });
    editor.handleMouseDown(at(150, 150, { buttons: 1 }));
    editor.handleMouseMove(at(250, 150, { buttons: 1 }));
    studio.transitions[change]();
    showPreviews(scale === 0.5 ? 0.25 : 0.5);
    editor.handleMouseMove(at(450, 150, { buttons: 1 }));
    expect(item.transform.position.x).toBe(200);
  }
});

test('a tilted item keeps its proportions', () => {
  const item = add('A', 800, 300);
  item.rotate(45);
  item.select();
  const { x, y, width, height } = item.getBoundingRect();
  const middle = y + height / 2;
  drag(
    [
      [x + width, middle],
      [x + width * 0.75, middle],
      [x + width * 0.5, middle],
    ],
    { shiftKey: true },
  );
  expect(item.transform.scale.x).toBeCloseTo(0.5);
  expect(item.transform.scale.y).toBeCloseTo(0.5);
});

test('with two canvases an item stays within reach, on the canvas where it was taken', () => {
  studio.dualOutput.state.dualOutputMode = true;
  const item = add('A', 100, 100);
  const answers = drag([
    [150, 150],
    [-360, 150],
    [-371, 150],
    [-900, 150],
    [-900, 150],
  ]);
  expect(answers).toEqual([false, true, true, true]);
  expect(item.transform.position).toEqual({ x: -410, y: 100 });

  editor.handleMouseDown(at(-100, 150, { buttons: 1 }));
  const overOther = at(400, 150, { buttons: 1, display: 'vertical', offsetX: 5, offsetY: 5 });
  expect(editor.handleMouseMove(overOther)).toBe(false);
  editor.handleMouseUp({ ...overOther, buttons: 0 });
  expect(item.transform.position).toEqual({ x: 90, y: 100 });
});
