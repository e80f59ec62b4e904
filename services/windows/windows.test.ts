import { startWorker } from 'services/core/worker.fixture';
import type { MessageBoxesService } from 'services/message-boxes';
import type { WindowsService } from 'services/windows';
import type { DesktopReport } from 'shell/client/desktop';
import { beforeEach, expect, test } from 'vitest';

const display = (x: number, scaleFactor: number) => ({
  id: x,
  output: `HDMI-${x}`,
  bounds: { x, y: 0, width: 1000, height: 800 },
  workArea: { x, y: 0, width: 1000, height: 760 },
  scaleFactor,
  refreshRate: 60,
  rotation: 0,
  internal: false,
});

const window = (windowId: string, x: number) => ({
  windowId,
  bounds: { x, y: 100, width: 800, height: 600 },
  visible: true,
  minimized: false,
  maximized: false,
  fullScreen: false,
  focused: false,
});

const twoDisplays = { displays: [display(0, 1), display(1000, 2)] };

let worker: Awaited<ReturnType<typeof startWorker>>;
let windows: WindowsService;

const report = (...shown: DesktopReport['windows']) =>
  worker.receive('desktop-changed', { ...twoDisplays, windows: shown } satisfies DesktopReport);

/** The orders since the last look, without what belongs to the state. */
const orders = () =>
  worker.sent.splice(0).filter(([channel]) => /^(desktop-o|window-)/.test(channel));

async function start() {
  worker = await startWorker(() => [
    import('services/windows'),
    import('services/message-boxes'),
    import('services/usage-statistics'),
  ]);
  windows = worker.getService<WindowsService>('WindowsService');
}

beforeEach(async () => {
  await start();
  report(window('main', 100), window('child', 300));
  orders();
});

const size = { width: 400, height: 300 };

test('a dialog that is asked for before there are windows appears once its own is there', async () => {
  await start();
  orders();
  windows.showWindow({ componentName: 'NameScene', title: 'Name', size });
  report(window('main', 100));
  expect(orders()).toEqual([]);
  report(window('main', 100), window('child', 300));
  expect(orders().at(-1)).toEqual(['desktop-order', 'child', 'show', []]);
});

test('a new dialog lies over the middle of the main window, the same one stays where it is', () => {
  windows.showWindow({ componentName: 'NameScene', title: 'Name', size });
  expect(orders()).toEqual([
    ['desktop-order', 'child', 'setMinimumSize', [400, 300]],
    ['desktop-order', 'child', 'setBounds', [{ x: 300, y: 250, ...size }]],
    ['desktop-order', 'child', 'show', []],
  ]);
  expect(windows.state.child).toMatchObject({ componentName: 'NameScene', isShown: true });

  windows.showWindow({ componentName: 'NameScene', size: { width: 900, height: 200 } });
  expect(orders()[1]).toEqual([
    'desktop-order',
    'child',
    'setBounds',
    [{ width: 900, height: 600 }],
  ]);
  expect(windows.state.child.title).toBeUndefined();

  report(window('main', 100), { ...window('child', 300), maximized: true });
  windows.showWindow({ componentName: 'Settings', size });
  expect(orders().map(([, , order]) => order)).toEqual([
    'setMinimumSize',
    'restore',
    'setBounds',
    'show',
  ]);
});

test('a dialog over another one gives way to it again', async () => {
  windows.showWindow({ componentName: 'Settings', title: 'Settings', size });
  windows.showWindow({ componentName: 'NameScene', preservePrevWindow: true, size });
  expect(() =>
    windows.showWindow({ componentName: 'NameFolder', preservePrevWindow: true, size }),
  ).toThrow("You can't use preservePrevWindow option for more that 1 window in the row");

  await windows.closeChildWindow();
  expect(windows.state.child).toMatchObject({
    componentName: 'Settings',
    title: 'Settings',
    isPreserved: true,
    isShown: true,
  });
  report(window('main', 100), { ...window('child', 300), focused: true });
  orders();
  await windows.closeChildWindow();
  expect(windows.state.child).toMatchObject({ componentName: '', isShown: false });
  expect(orders()).toEqual([['window-focusMain'], ['window-closeChildWindow']]);

  // The user is in another program.
  report(window('main', 100), window('child', 300));
  windows.showWindow({ componentName: 'Settings', size });
  orders();
  await windows.closeChildWindow();
  expect(orders()).toEqual([['window-closeChildWindow']]);

  // With nothing below, no empty window stays.
  windows.showWindow({ componentName: 'MediaGallery', preservePrevWindow: true, size });
  await windows.closeChildWindow();
  expect(orders().at(-1)).toEqual(['window-closeChildWindow']);
});

test('a dialog goes with those below it, unless one of them is to stay', () => {
  const open = () => {
    windows.showWindow({ componentName: 'Settings', size });
    windows.showWindow({ componentName: 'MediaGallery', preservePrevWindow: true, size });
  };
  open();
  windows.closeDialogs(({ componentName }) => componentName === 'Settings');
  expect(windows.state.child).toMatchObject({ componentName: 'Settings', isShown: true });
  open();
  windows.closeDialogs();
  expect(windows.state.child).toMatchObject({ componentName: '', isShown: false });
});

test('a dialog that is closed already is not brought forward', () => {
  const raised = () => [...new Set(orders().map(([, windowId]) => windowId))];
  windows.setWindowOnTop('all');
  expect(raised()).toEqual(['main']);
  windows.showWindow({ componentName: 'Settings', size });
  orders();
  windows.setWindowOnTop('all');
  expect(raised()).toEqual(['main', 'child']);
});

test.each([
  { where: 'an open dialog', shownBy: 'child' },
  { where: 'a dialog that the user has put aside', minimized: ['child'], shownBy: 'main' },
  { where: 'a dialog that is minimized with all', minimized: ['main', 'child'], shownBy: 'child' },
  { where: 'a dialog, from the window below', focused: 'main', shownBy: 'child', isRaised: true },
])('a message is in sight despite $where', row => {
  const { minimized = [], focused, shownBy, isRaised = false } = row;
  windows.showWindow({ componentName: 'Settings', size });
  const look = (windowId: string, x: number) => ({
    ...window(windowId, x),
    minimized: minimized.includes(windowId),
    focused: focused === windowId,
  });
  report(look('main', 100), look('child', 300));
  orders();
  const boxes = worker.getService<MessageBoxesService>('MessageBoxesService');
  void boxes.show({ message: 'The disk is full' });
  expect(boxes.state.boxes).toMatchObject([{ windowId: shownBy }]);
  const names = orders().map(([, windowId, order]) => `${windowId} ${order}`);
  expect(names).toContain(`${shownBy} ${isRaised ? 'focus' : 'demandAttention'}`);
});

test('a dialog that opens while the last one closes stays', async () => {
  windows.showWindow({ componentName: 'Settings', size });
  const closing = windows.closeChildWindow();
  windows.showWindow({ componentName: 'NameScene', size });
  await closing;
  await windows.closeChildWindow('Settings');
  expect(orders().map(([channel]) => channel)).not.toContain('window-closeChildWindow');
});

test('further windows have a record from their opening to their end', async () => {
  const destroyed: string[] = [];
  windows.windowDestroyed.subscribe(id => destroyed.push(id));
  const { CustomizationState } = await import('services/customization/customization-state');
  const customization = CustomizationState.inject();
  customization.db.write(() => {
    customization.theme = 'day-theme';
  });
  const id = windows.createOneOffWindow({
    componentName: 'Projector',
    size,
    persistWebContents: true,
  });
  expect(orders()).toMatchObject([
    [
      'desktop-open',
      {
        windowId: id,
        refusesClosing: true,
        options: { title: 'New Window', backgroundColor: '#F5F8FA', ...size },
      },
    ],
  ]);
  expect(windows.createOneOffWindow({ componentName: 'RecentEvents' }, id)).toBe(id);
  expect(windows.state[id].componentName).toBe('Projector');

  const closing = windows.closeAllOneOffs();
  expect(orders()).toEqual([]); // there is no window yet that could carry it out
  report(window('main', 100), window(id, 1100));
  expect(orders().map(([, , order]) => order)).toEqual(['focus', 'destroy']);
  expect(windows.state[id].scaleFactor).toBe(2);
  worker.receive('desktop-closed', id);
  await closing;
  expect(destroyed).toEqual([id]);
  expect(Object.keys(windows.state)).toEqual(['main', 'child']);
});
