/*
 * Plays hotkeys through from the request to the key press, with a private X display and a played
 * desktop portal. The display lasts for all tests; the portal, `heard` and `answers` are new for
 * each. `start` sets the environment by which either the portal or the X server is heard, and must
 * come before `choose`, which asks for keys and waits for the verdict. Key events land in `heard`,
 * the desktop's replies in `answers`.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { makeFolder } from 'test/helpers/folder';
import { sendInput } from 'test/helpers/keyboard';
import { PlayedPortal } from 'test/stand-ins/portal';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopKeys, KeyRequest } from './client/key-hook';
import { type GlobalKeys, startGlobalKeys } from './global-keys';

let display: PrivateDisplay;
let desktop: PlayedPortal;
let keys: GlobalKeys | undefined;
let heard: string[];
let answers: DesktopKeys[];
const data = makeFolder();

beforeAll(async () => {
  display = await startDisplay();
});
beforeEach(async () => {
  desktop = await PlayedPortal.start();
  heard = [];
  answers = [];
});
afterEach(async () => {
  // Stopping the keys closes their session over the bus, so the desktop must still be there.
  await keys?.stop();
  await desktop.stop();
  vi.unstubAllEnvs();
});
afterAll(() => display.stop());

async function start(environment: Record<string, string>) {
  vi.stubEnv('DISPLAY', display.name);
  vi.stubEnv('XDG_DATA_HOME', data);
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  keys = await startGlobalKeys({
    onKey: (combination, type) => heard.push(`${combination} ${type.replace('registerKey', '')}`),
    onDesktopKeys: answer => answers.push(answer),
    log() {},
  });
}

/**
 * A function, because `desktop` is another one in each test and doesn't exist yet when the file is
 * read.
 */
const inWayland = () => ({ WAYLAND_DISPLAY: 'wayland-0', ...desktop.environment });

async function choose(...requests: KeyRequest[]) {
  for (const [combination] of requests) keys!.setBound(combination, true);
  // An answer left from an earlier choice would end the wait below at once.
  answers = [];
  keys!.settle(requests, false);
  // First comes `asked`, which doesn't match, then the verdict. Combinations equal to those last
  // asked for bring no answer, so this would time out.
  await expect.poll(() => answers.at(-1)?.answer).toMatch(/given|refused/);
}

const countQuestions = () =>
  desktop.requests.filter(request => request === 'GlobalShortcuts.CreateSession').length;

test('the desktop is asked for what stands on the keys, and by the name of the studio', async () => {
  // The places of the letters A and Q, with the digits behind Shift.
  execFileSync('setxkbmap', ['fr'], { env: { ...process.env, ...display.environment } });
  await start(inWayland());
  await choose(
    ['KeyQ+ctrl+shift', 'Push to Talk: Mic/Aux'],
    ['Digit1+alt', 'Mute'],
    ['Numpad7+meta', 'Save Replay'],
    ['X1MouseButton', 'Unmute: Mic\0'],
  );
  // Back before the first expectation, since the other tests share the display even if this one
  // fails.
  execFileSync('setxkbmap', ['us'], { env: { ...process.env, ...display.environment } });
  // The French layout has A where KeyQ lies and an ampersand on the 1. The mouse button has no
  // trigger to wish for and keeps its empty text.
  expect(answers.at(-1)!.keys).toEqual({
    'KeyQ+ctrl+shift': 'CTRL+SHIFT+a',
    'Digit1+alt': 'ALT+ampersand',
    'Numpad7+meta': 'LOGO+KP_7',
    X1MouseButton: '',
  });
  const entry = readFileSync(join(data, 'applications/quillmarch.tarvo.desktop'), 'utf8');
  expect(entry).toMatch(/^\[Desktop Entry]\nType=Application\nName=Quillmarch Rirevur\nExec="\//);
});

test('each key of the desktop goes down and up once', async () => {
  await start(inWayland());
  await choose(['F9', 'Push to Talk'], ['F10', 'Mute']);
  // The second press finds F9 already held and is dropped.
  for (const member of ['Activated', 'Activated', 'Deactivated'] as const)
    desktop.key('F9', member);
  desktop.key('F10', 'Activated');
  await expect.poll(() => heard).toEqual(['F9 down', 'F9 up', 'F10 down']);
});

test('the desktop is asked anew only for other keys, or when the user wants it', async () => {
  await start(inWayland());
  await choose(['F9', 'Mute'], ['F10', 'Unmute']);
  // The same two combinations in another order, with their actions swapped: combinations are
  // compared sorted and without descriptions, so no question follows.
  keys!.settle(
    [
      ['F10', 'Mute'],
      ['F9', 'Unmute'],
    ],
    false,
  );
  desktop.answer = 'no';
  keys!.settle([['F8', 'Mute']], false);
  await expect.poll(() => answers.at(-1)).toEqual({ answer: 'refused', keys: {} });
  // A refusal counts as asked too, so the count stays at two: one for F9 with F10, one for F8.
  keys!.settle([['F8', 'Mute']], false);
  expect(countQuestions()).toBe(2);
  desktop.answer = 'yes';
  keys!.settle([['F8', 'Mute']], true);
  await expect.poll(() => answers.at(-1)).toEqual({ answer: 'given', keys: { F8: 'F8' } });

  // Wanting no keys closes the session and is answered without a question, so the count stays at
  // three.
  keys!.settle([], false);
  await expect.poll(() => answers.at(-1)).toEqual({ answer: 'given', keys: {} });
  expect([countQuestions(), desktop.openSessions]).toEqual([3, []]);
});

test.each([
  { what: 'the user ends them', end: () => desktop.endSession(desktop.openSessions[0]) },
  { what: "the desktop's program ends", end: () => desktop.leave() },
  { what: 'the session bus ends', end: () => desktop.stop() },
])('no key counts as given once $what', async ({ end }) => {
  await start(inWayland());
  await choose(['F9', 'Push to Talk']);
  desktop.key('F9', 'Activated');
  await expect.poll(() => heard).toEqual(['F9 down']);
  await end();
  await expect.poll(() => answers.at(-1)).toEqual({ answer: 'refused', keys: {} });
});

test.each([
  { where: 'on X', environment: () => desktop.environment, expected: [] },
  {
    where: 'where the desktop has none to give',
    environment: () => ({ WAYLAND_DISPLAY: 'wayland-0' }),
    expected: [{ answer: 'none', keys: {} }],
  },
])('$where the X server is heard', async ({ environment, expected }) => {
  await start(environment());
  keys!.setBound('F9', true);
  keys!.settle([['F9', 'Mute']], false);
  await expect
    .poll(async () => {
      // Pressed anew in each round, so a press before anybody listens costs only that round.
      await sendInput(display, 'key F9');
      return heard;
    })
    .toContain('F9 up');
  expect([answers, desktop.requests]).toEqual([expected, []]);
});
