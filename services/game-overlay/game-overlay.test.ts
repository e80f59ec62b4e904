import { startPlatformsWith } from 'services/platforms/platforms.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';
import type { GameOverlayService } from '.';
import { defaultPosition } from './places';

const displayAt = (x: number, width: number, height: number) => {
  const bounds = { x, y: 0, width, height };
  return { bounds, workArea: bounds };
};

test.each([
  ['a large display', displayAt(0, 1920, 1080), 140, 240],
  ['a low one', displayAt(0, 1366, 768), 0, 84],
  ['a second one', displayAt(1920, 1920, 1080), 2060, 240],
  ['an upright one', displayAt(0, 1080, 1920), 180, 660],
])('by default events and chat lie side by side on %s', (_, display, x, y) => {
  expect(defaultPosition('recentEvents', display)).toEqual({ x, y });
  expect(defaultPosition('chat', display)).toEqual({ x: x + 600, y });
});

/** The test plays the shell's overlay. */
async function startOverlay(stored: object) {
  const storage = { 'PersistentStatefulService-GameOverlayService': JSON.stringify(stored) };
  const studio = await startPlatformsWith({ loadMore: () => [import('.')], storage }, 'twitch');
  studio.receive('desktop-changed', { windows: [], displays: [displayAt(0, 1920, 1080)] });
  const shell = { orders: [] as string[], ids: [1, 2], loads: 0, onWindow: () => {} };
  const { getIpc } = await import('shell/client/ipc');
  vi.spyOn(getIpc(), 'invoke').mockImplementation(async (channel, order, args) => {
    if (channel === 'embedded-order' && args === 'load') shell.loads++;
    if (channel !== 'game-overlay') return;
    if (order === 'getStatus') return 'runing';
    if (order === 'addHWND') {
      shell.onWindow();
      return shell.ids.shift();
    }
    shell.orders.push(`${order} ${args}`.trim());
  });
  return { ...studio, shell, overlay: studio.getService<GameOverlayService>('GameOverlayService') };
}

test('after a crash the first key shows it where it was left, and one during the start hides it', async () => {
  const { overlay, shell } = await startOverlay({
    isEnabled: true,
    isShowing: true,
    previewMode: true,
    opacity: 40,
    windowProperties: {
      chat: { position: { x: 5, y: 6 }, id: 9 },
      recentEvents: { position: { x: 1920, y: 0 }, enabled: false },
    },
  });
  overlay.toggleOverlay();
  overlay.toggleOverlay();
  await eventually(() =>
    expect(shell.orders).toEqual([
      'start',
      ...['setPosition 1,140,240,600,300', 'setTransparency 1,102', 'setVisibility 1,false'],
      ...['setPosition 2,5,6,300,600', 'setTransparency 2,102', 'setVisibility 2,true'],
      'show',
      'hide',
    ]),
  );
  expect(overlay.state.windowProperties.recentEvents.position).toBeNull();
  overlay.resetPosition();
  expect(shell.orders.at(-1)).toBe('setPosition 2,740,240,300,600');
});

test('a start that fails is undone and can be tried again; a logout ends one that is under way', async () => {
  const { overlay, shell, sent, user, dropAccount } = await startOverlay({ isEnabled: true });
  shell.ids.unshift(-1);
  await expect(overlay.setPreviewMode(true)).rejects.toThrow('Error creating overlay');
  expect([shell.orders, overlay.state.previewMode]).toEqual([['start', 'stop'], false]);

  shell.onWindow = () => user.userLogout.next();
  overlay.toggleOverlay();
  await eventually(() => expect(shell.orders.filter(order => order === 'stop')).toHaveLength(2));
  expect(shell.orders).not.toContain('show');
  await eventually(() => expect(sent.filter(message => message[2] === 'destroy')).toHaveLength(2));
  dropAccount();
  await expect(overlay.setEnabled(true)).rejects.toThrow();
  expect(overlay.state).toMatchObject({ isEnabled: false, isShowing: false });
});

test('a login that expires ends the overlay with its session, and leaves it switched on', async () => {
  const { overlay, shell, dropAccount } = await startOverlay({ isEnabled: true });
  overlay.toggleOverlay();
  await eventually(() => expect(shell.orders).toContain('show'));
  dropAccount();
  await eventually(() => expect(shell.orders).toContain('stop'));
  expect(overlay.state).toMatchObject({ isEnabled: true, isShowing: false });
});

test('a chat that has failed leaves the screen, and returns by itself', async () => {
  const { overlay, shell, sent, receive } = await startOverlay({ isEnabled: true });
  await overlay.setPreviewMode(true);
  const [, id] = sent.find(([channel]) => channel === 'embedded-open')!;
  vi.useFakeTimers();
  receive(`embedded-failed ${id}`, 'The page has crashed');
  expect([shell.orders.at(-1), shell.loads]).toEqual(['setVisibility 2,false', 1]);
  await vi.advanceTimersByTimeAsync(10_000);
  receive(`embedded-navigated ${id}`, 'https://chat.test/');
  expect([shell.orders.at(-1), shell.loads]).toEqual(['setVisibility 2,true', 2]);

  receive(`embedded-failed ${id}`, 'The page has crashed');
  await overlay.setEnabled(false);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(shell.loads).toBe(2);
});
