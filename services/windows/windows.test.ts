/*
 * Drives the windows service in a worker with no real desktop behind it: a test plays the desktop
 * by sending `desktop-changed`, `desktop-closed` and `page-ended`, and reads back the orders that
 * the service sends. What is checked is therefore the pair of orders and state, not pixels. The
 * current worker and service are shared variables that are set anew before every test. Looking at
 * the orders also empties them, so the place of each look decides which orders an expectation
 * covers.
 */
import { startWorker } from 'services/core/worker.fixture';
import type { MessageBoxesService } from 'services/message-boxes';
import type { PageHoldsService } from 'services/page-holds';
import type { WindowsService } from 'services/windows';
import type { DesktopReport } from 'shell/client/desktop';
import { sleep } from 'util/time';
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * The position doubles as the id and as part of the output's name, so two displays need different
 * ones. The work area is 40 lower than the bounds.
 */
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

/**
 * With 800 by 600 at y 100, a window at x 100 has its middle at 500, 400. The expected positions
 * of dialogs are computed from that.
 */
const window = (windowId: string, x: number) => ({
  windowId,
  bounds: { x, y: 100, width: 800, height: 600 },
  visible: true,
  minimized: false,
  maximized: false,
  fullScreen: false,
  focused: false,
});

/**
 * Side by side: x from 0 to 1000 has the scale 1, x from 1000 to 2000 the scale 2. A window at
 * 1100 is thus on the second one.
 */
const twoDisplays = { displays: [display(0, 1), display(1000, 2)] };

/**
 * Assigned in `start`. The helpers below read it when they are called, so they follow a worker
 * that was replaced in the middle of a test.
 */
let worker: Awaited<ReturnType<typeof startWorker>>;
let windows: WindowsService;

/**
 * Both displays are in every report, but just those windows that are passed. Leaving one out is
 * how a test says that the desktop doesn't have it yet.
 */
const report = (...shown: DesktopReport['windows']) =>
  worker.receive('desktop-changed', { ...twoDisplays, windows: shown } satisfies DesktopReport);

/** The orders since the last look, without what belongs to the state. */
const orders = () =>
  worker.sent.splice(0).filter(([channel]) => /^(desktop-o|window-)/.test(channel));

/**
 * Called before every test, and once more by a row below that needs a worker to which no window
 * has been reported.
 */
async function start() {
  worker = await startWorker(() => [
    import('services/windows'),
    import('services/message-boxes'),
    import('services/page-holds'),
    import('services/usage-statistics'),
  ]);
  windows = worker.getService<WindowsService>('WindowsService');
}

// The last look throws away what starting and the first report have caused, so that a test begins
// with an empty list.
beforeEach(async () => {
  await start();
  report(window('main', 100), window('child', 300));
  orders();
});

const size = { width: 400, height: 300 };
const hideDialog = ['desktop-order', 'child', 'hide', []];

// Two ways to be without the child window: a fresh worker that has had no report, and one whose
// child window was reported as closed.
test.each([
  { when: 'there are windows', lose: start },
  { when: 'its own is back', lose: () => worker.receive('desktop-closed', 'child') },
])(
  'a dialog that is asked for before $when appears in its place once that is there',
  async ({ lose }) => {
    await lose();
    orders();
    windows.showWindow({ componentName: 'NameScene', title: 'Name', size });
    // The main window alone isn't enough: the dialog's orders wait until the child window is
    // reported too.
    report(window('main', 1100));
    expect(orders()).toEqual([]);
    report(window('main', 1100), window('child', 300));
    // The place follows the latest report of the main window, not the one from before: 1100 + (800
    // - 400) / 2 = 1300, and 100 + (600 - 300) / 2 = 250.
    expect(orders()).toEqual([
      ['desktop-order', 'child', 'setMinimumSize', [400, 300]],
      ['desktop-order', 'child', 'setBounds', [{ x: 1300, y: 250, ...size }]],
      ['desktop-order', 'child', 'show', []],
    ]);
  },
);

test('a new dialog lies over the middle of the main window, the same one stays where it is', () => {
  windows.showWindow({ componentName: 'NameScene', title: 'Name', size });
  expect(orders()).toEqual([
    ['desktop-order', 'child', 'setMinimumSize', [400, 300]],
    ['desktop-order', 'child', 'setBounds', [{ x: 300, y: 250, ...size }]],
    ['desktop-order', 'child', 'show', []],
  ]);
  expect(windows.state.child).toMatchObject({ componentName: 'NameScene', isShown: true });

  // The same component again, so the bounds come without x and y. The child window was last
  // reported as 800 by 600: asked for 900 by 200, it grows to 900 in width and keeps its 600 in
  // height.
  windows.showWindow({ componentName: 'NameScene', size: { width: 900, height: 200 } });
  expect(orders()[1]).toEqual([
    'desktop-order',
    'child',
    'setBounds',
    [{ width: 900, height: 600 }],
  ]);
  // The second call gave no title, and the one from the first call must not linger in the record.
  expect(windows.state.child.title).toBeUndefined();

  // A maximized window has to be restored before it gets its bounds, hence the exact order of the
  // names.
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
  // One dialog can be kept below another, not two: Settings is below NameScene already, so a third
  // in the row throws.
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
  // The dialog has the focus here, so closing it hands the focus to the main window, and does so
  // before the hiding. Without the focus, as further down, hiding is the whole of it.
  report(window('main', 100), { ...window('child', 300), focused: true });
  orders();
  await windows.closeChildWindow();
  expect(windows.state.child).toMatchObject({ componentName: '', isShown: false });
  expect(orders()).toEqual([['window-focusMain'], hideDialog]);

  // The user is in another program.
  report(window('main', 100), window('child', 300));
  windows.showWindow({ componentName: 'Settings', size });
  orders();
  await windows.closeChildWindow();
  expect(orders()).toEqual([hideDialog]);

  // With nothing below, no empty window stays.
  windows.showWindow({ componentName: 'MediaGallery', preservePrevWindow: true, size });
  // The last order is enough here, since those from the opening are still in the list.
  await windows.closeChildWindow();
  expect(orders().at(-1)).toEqual(hideDialog);
});

test('a dialog goes with those below it, unless one of them is to stay', () => {
  const open = () => {
    windows.showWindow({ componentName: 'Settings', size });
    windows.showWindow({ componentName: 'MediaGallery', preservePrevWindow: true, size });
  };
  open();
  // The function picks what may stay. It holds for Settings but not for MediaGallery above it, so
  // the upper dialog goes and the lower one comes back.
  windows.closeDialogs(({ componentName }) => componentName === 'Settings');
  expect(windows.state.child).toMatchObject({ componentName: 'Settings', isShown: true });
  open();
  windows.closeDialogs();
  expect(windows.state.child).toMatchObject({ componentName: '', isShown: false });
});

test('a dialog that is closed already is not brought forward', () => {
  // Several orders may go to one window; the set leaves each id once, in the order in which they
  // were first addressed.
  const raised = () => [...new Set(orders().map(([, windowId]) => windowId))];
  windows.setWindowOnTop('all');
  // The child window is reported as visible, yet no dialog has been opened, so it must get no
  // order.
  expect(raised()).toEqual(['main']);
  windows.showWindow({ componentName: 'Settings', size });
  orders();
  windows.setWindowOnTop('all');
  expect(raised()).toEqual(['main', 'child']);
});

// `shownBy` is the window that has to show the message. Where one of the program's windows has the
// focus, that window is given the focus; otherwise it merely demands attention, so that the user
// isn't torn out of another program.
test.each([
  { where: 'an open dialog', shownBy: 'child' },
  { where: 'a dialog that the user has put aside', minimized: ['child'], shownBy: 'main' },
  { where: 'a dialog that is minimized with all', minimized: ['main', 'child'], shownBy: 'child' },
  { where: 'a dialog, from the window below', focused: 'main', shownBy: 'child', isRaised: true },
  { where: 'a projector over all', focused: 'projector', shownBy: 'child', isRaised: true },
])('a message is in sight despite $where', row => {
  const { minimized = [], focused, shownBy, isRaised = false } = row;
  windows.showWindow({ componentName: 'Settings', size });
  const look = (windowId: string, x: number) => ({
    ...window(windowId, x),
    minimized: minimized.includes(windowId),
    focused: focused === windowId,
  });
  // The id is passed in, so that the report below can name this window. It covers the whole screen
  // in all rows and has the focus in the last one alone.
  windows.createOneOffWindow({ componentName: 'Projector' }, 'projector');
  report(look('main', 100), look('child', 300), { ...look('projector', 0), fullScreen: true });
  orders();
  const boxes = worker.getService<MessageBoxesService>('MessageBoxesService');
  void boxes.show({ message: 'The disk is full' });
  expect(boxes.state.boxes).toMatchObject([{ shownIn: shownBy }]);
  const names = orders().map(([, windowId, order]) => `${windowId} ${order}`);
  expect(names).toContain(`${shownBy} ${isRaised ? 'focus' : 'demandAttention'}`);
});

// Two things are kept apart for a message: the window that shows it, which changes with the
// dialogs, and the page that asked, whose end settles a question with its `cancelId`.
test('a question stays in sight while dialogs come and go, and ends with the page that asked', async () => {
  const boxes = worker.getService<MessageBoxesService>('MessageBoxesService');
  const choice = { buttons: ['No', 'Yes'], cancelId: 0 };
  const places = () => boxes.state.boxes.map(({ message, shownIn }) => `${message} ${shownIn}`);
  const showSettings = () => windows.showWindow({ componentName: 'Settings', size });
  const chat = windows.createOneOffWindow({ componentName: 'RecentEvents' });
  const first = boxes.show({ ...choice, message: 'Start?' }, 'start');
  const second = boxes.showFor('main', { ...choice, message: 'Stop?' });
  showSettings();
  const declined = [
    boxes.showFor('child', { ...choice, message: 'Log out?' }),
    boxes.showFor(chat, { ...choice, message: 'Clear?' }),
  ];
  // Without buttons or a `cancelId` there is nothing to decline. This one outlives its window and
  // moves to the main window.
  void boxes.showFor(chat, { message: 'Full' });
  expect(places()).toEqual([
    'Start? child',
    'Stop? child',
    'Log out? child',
    `Clear? ${chat}`,
    `Full ${chat}`,
  ]);
  void windows.closeChildWindow();
  worker.receive('page-ended', chat);
  worker.receive('desktop-closed', chat);
  expect(await Promise.all(declined)).toEqual([0, 0]);
  expect(places()).toEqual(['Start? main', 'Stop? main', 'Full main']);
  showSettings();
  expect(places()).toEqual(['Start? child', 'Stop? child', 'Full child']);
  boxes.answer('start', 1);
  // "Stop?" is shown in the child window by now, but the main page asked it, so the end of that
  // page settles it with 0. "Start?" got its 1 before.
  worker.receive('page-ended', 'main');
  expect(await Promise.all([first, second])).toEqual([1, 0]);
});

test('the keys go back to the window below after the last of its questions', async () => {
  const boxes = worker.getService<MessageBoxesService>('MessageBoxesService');
  // At most one of the two windows has the focus in such a report; any other id would mean that
  // the user is elsewhere.
  const focus = (windowId: string) =>
    report(
      { ...window('main', 100), focused: windowId === 'main' },
      { ...window('child', 300), focused: windowId === 'child' },
    );
  windows.showWindow({ componentName: 'Settings', size });
  focus('main');
  // The next message is asked for only after the first has been answered, so for a moment there is
  // none. The focus must not jump to the main window in that gap.
  void boxes.show({ message: 'It failed' }, 'failure').then(() => {
    void boxes.show({ message: 'Why it failed' }, 'details');
  });
  focus('child');
  orders();
  const returned = ['desktop-order', 'main', 'focus', []];
  boxes.answer('failure', 0);
  // An order that must not come can only be waited out, whereas the one that must come is polled
  // for below.
  await sleep(150);
  expect(orders()).not.toContainEqual(returned);
  boxes.answer('details', 0);
  await vi.waitFor(() => expect(orders()).toContainEqual(returned));

  // Closed from the taskbar, the main window asks while it is on its way back.
  void boxes.showFor('main', { message: 'Close?', buttons: ['No', 'Yes'], cancelId: 0 });
  orders();
  focus('main');
  expect(orders()).toEqual([['desktop-order', 'child', 'focus', []]]);

  // That one moves to the main window, so the next dialog keeps the keys.
  windows.closeDialogs();
  // Closing the dialog has moved the open question to the main window; the end of the page that
  // asked removes it, so that "Saved" is the first in the list.
  worker.receive('page-ended', 'main');
  windows.showWindow({ componentName: 'Settings', size });
  focus('child');
  void boxes.showFor('child', { message: 'Saved' });
  boxes.answer(boxes.state.boxes[0].id, 0);
  await sleep(150);
  expect(orders()).not.toContainEqual(returned);
});

test('a dialog steps aside for what the main window asks below it, once the user is there', () => {
  const holds = worker.getService<PageHoldsService>('PageHoldsService');
  const boxes = worker.getService<MessageBoxesService>('MessageBoxesService');
  // Looking uses up the orders, so each call tells of the time since the last look.
  const isHidden = () => orders().some(([, id, order]) => id === 'child' && order === 'hide');
  const comeToMain = () => report({ ...window('main', 100), focused: true }, window('child', 300));
  // The hold has to exist before it is noted as the one that the dialog gives way to.
  const ask = () => {
    holds.begin('modal', 'main');
    windows.noteModalBelow('modal');
  };
  windows.showWindow({ componentName: 'Settings', size });
  ask();
  expect(isHidden()).toBe(false);
  comeToMain();
  expect(isHidden()).toBe(true);
  void boxes.show({ message: 'The disk is full' }, 'disk');
  expect(boxes.state.boxes).toMatchObject([{ shownIn: 'main' }]);
  orders();
  // With the main window minimized, the end of the hold brings nothing back yet. The dialog
  // returns with the next report in which the main window has the focus.
  report({ ...window('main', 100), minimized: true }, window('child', 300));
  holds.end('modal');
  expect(orders()).toEqual([]);
  comeToMain();
  expect(orders()).toEqual([['desktop-order', 'child', 'show', [true]]]);

  // What closes or opens meanwhile isn't undone.
  for (const change of [
    () => windows.closeDialogs(),
    () => windows.showWindow({ componentName: 'NameScene', size }),
  ]) {
    windows.showWindow({ componentName: 'Settings', size });
    ask();
    // No report is needed this time: the main window still has the focus from the last one, so the
    // dialog is hidden at once.
    expect(isHidden()).toBe(true);
    change();
    orders();
    report(window('main', 100), window('child', 300));
    comeToMain();
    holds.end('modal');
    expect(orders()).toEqual([]);
  }
});

test('a dialog that opens while the last one closes stays', async () => {
  windows.showWindow({ componentName: 'Settings', size });
  // Deliberately not awaited, so that the next dialog opens while this closing is under way. The
  // closing must then leave the new dialog alone.
  const closing = windows.closeChildWindow();
  windows.showWindow({ componentName: 'NameScene', size });
  await closing;
  // The name says which dialog is meant. NameScene is shown by now, so nothing is hidden.
  await windows.closeChildWindow('Settings');
  expect(orders()).not.toContainEqual(hideDialog);
});

test('further windows have a record from their opening to their end', async () => {
  const destroyed: string[] = [];
  windows.windowDestroyed.subscribe(id => destroyed.push(id));
  const { CustomizationState } = await import('services/customization/customization-state');
  const customization = CustomizationState.inject();
  // The theme is written before the window opens, because the expected background color in the
  // opening order depends on it.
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
  // An id that is taken opens no second window: it is returned as it is, and the record of the
  // Projector stays.
  expect(windows.createOneOffWindow({ componentName: 'RecentEvents' }, id)).toBe(id);
  expect(windows.state[id].componentName).toBe('Projector');

  // The promise stays open until the desktop reports the end of the window, so it can't be awaited
  // before `desktop-closed` is received.
  const closing = windows.closeAllOneOffs();
  expect(orders()).toEqual([]); // there is no window yet that could carry it out
  report(window('main', 100), window(id, 1100));
  expect(orders().map(([, , order]) => order)).toEqual(['focus', 'destroy']);
  // The order to destroy doesn't remove the record. It still follows the report, and x 1100 lies
  // on the display with the scale 2.
  expect(windows.state[id].scaleFactor).toBe(2);
  worker.receive('desktop-closed', id);
  await closing;
  expect(destroyed).toEqual([id]);
  expect(Object.keys(windows.state)).toEqual(['main', 'child']);
});
