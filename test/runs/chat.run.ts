import { type ChildProcess, spawn } from 'node:child_process';
import type { Page } from 'playwright-core';
import { WidgetType } from 'services/widgets/widgets-data';
import { Dialog } from 'test/helpers/dialog';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { bindKey } from 'test/helpers/hotkeys-page';
import { logInWithTwitch } from 'test/helpers/login';
import { endProcess } from 'test/helpers/processes';
import { ProgramWindow } from 'test/helpers/program-window';
import { screenOf } from 'test/helpers/screen';
import { openSettings } from 'test/helpers/settings';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { chatColor } from 'test/stand-ins/online-services/platforms/twitch-chat';
import { afterAll, beforeAll, expect, test } from 'vitest';

const gameColor = '#c80000';
const feedColor = '#17242d';
/** Empty spots of the two windows in their default places. */
const inFeed = [144, 536] as const;
const inChat = [900, 830] as const;

let display: PrivateDisplay;
let screen: ReturnType<typeof screenOf>;
let compositor: ChildProcess;
let online: OnlineServices;
let studio: RunningStudio;
let main: Page;
let game: ProgramWindow | undefined;

const poll = <T>(read: () => T) => expect.poll(read, { timeout: 30_000 });
const call = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);
const overlay = <T>(member: string) => call<T>('GameOverlayService', member);
async function findWindow(field: string, value: string) {
  const records = await call<Record<string, Record<string, unknown>>>('WindowsService', 'state');
  return Object.keys(records).find(windowId => records[windowId][field] === value)!;
}
const pagesAt = (path: string) =>
  (main.context().browser()?.contexts() ?? [])
    .flatMap(context => context.pages())
    .filter(page => page.url().includes(path));

beforeAll(async () => {
  [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
  screen = screenOf(display);
  compositor = spawn('xcompmgr', [], { env: display.environment, stdio: 'ignore' });
  studio = new RunningStudio({ environment: { ...display.environment, ...online.environment } });
  main = await logInWithTwitch(studio);
});
afterAll(async () => {
  game?.close();
  await studio.closeAndRemoveData();
  await endProcess(compositor);
  await display.stop();
  await online.stop();
});

test("the dock shows the platform's chat, in which a click pins a message", async () => {
  await call('CustomizationService', 'setSettings({ enableBTTVEmotes: true })');
  await main.getByRole('button', { name: 'Open the live dock' }).click();
  const chat = await waitFor('the chat', () => pagesAt('/chat?darkpopout')[0]);
  await chat.locator('body[data-bttv]:not([data-ffz])').waitFor({ state: 'attached' });
  const dock = (await main.getByRole('complementary', { name: 'Live Dock' }).boundingBox())!;
  const window = await call<{ x: number; y: number }>('WindowsService', `getWindowBounds('main')`);
  const [x, y] = [window.x + dock.x + dock.width / 2, window.y + dock.y + dock.height - 100];
  await screen.at(Math.round(x), Math.round(y)).toBe(chatColor);

  // A tooltip that reached into the dock would hide the whole chat.
  await main.getByRole('button', { name: 'Mute Event Sounds' }).hover();
  const tooltip = (await main.getByRole('tooltip').boundingBox())!;
  expect(tooltip.x + tooltip.width).toBeLessThanOrEqual(dock.x);

  await call('WidgetsService', `createWidget(${WidgetType.ChatHighlight}).sourceId`);
  online.widgets.change('chat-highlight', { highlight_duration: 0 });
  const unpin = chat.locator('.tarvo-chat-highlight-unpin');
  await unpin.waitFor({ timeout: 40_000 });
  const lines = [
    ['ben', 'Hello <b>everybody', { badges: '/0', emotes: '', mod: '0', subscriber: '0' }],
    ['cleo', 'SmileGood gameClap', { badges: 'moderator/0,vip/0', emotes: '25:0-4', mod: '1' }],
    ['dee', 'Look:CatWow', { badges: 'subscriber/0', emotes: '88:8-10', subscriber: '1' }],
  ] as const;
  for (const [index, [name, crlf, tags]] of lines.entries()) {
    await chat.locator('.tarvo-chat-highlight-icon').nth(index).click();
    await poll(() => online.widgets.pin).toMatchObject({
      messageToPin: { crlf, params: [`#${name}`], tags: { ...tags, 'display-name': name } },
    });
  }
  await poll(() => unpin.getAttribute('style')).toContain('opacity: 1');
  await unpin.click();
  await poll(() => unpin.getAttribute('style')).toContain('opacity: 0');
  expect(online.widgets.pin).toBeNull();
});

test('the hotkey lays chat and feed over a game, which keeps its clicks and keys', async () => {
  const settings = await openSettings(studio, 'Game Overlay');
  await settings.getByRole('switch', { name: 'Enable in-game overlay' }).click();
  await settings.getByRole('switch', { name: 'Show Chat' }).waitFor();
  // A window that appears a second time must leave the compositing manager no ghost over the game.
  await (await Dialog.find(studio)).close('Done');
  await openSettings(studio, 'Hotkeys');
  await bindKey(settings, 'Toggle in-game overlay', 'F9');
  await settings.getByRole('button', { name: 'Done' }).click();
  await poll(() => call('WindowsService', `isFocused('main')`)).toBe(true);

  game = await ProgramWindow.open(display.name, { windowClass: 'Game', colour: 0xc80000 });
  game.fillScreen();
  const heard: string[] = [];
  const [keyPress, buttonPress] = [1, 4];
  await screen.at(1900, 1070).toBe(gameColor);
  game.server.onEvent(({ name }) => name.endsWith('Press') && heard.push(name));
  game.server.watch(game.number, keyPress | buttonPress);
  await screen.xdotool('key', 'F9');
  // Its four windows take their time on a busy machine.
  await waitFor("the overlay's chat", () => pagesAt('/chat?').length === 2);
  const feed = await studio.page(await findWindow('componentName', 'GameOverlayEventFeed'));
  await feed.getByText('There are no events to display').waitFor();
  await screen.at(...inChat).toBe(chatColor);
  await screen.at(...inFeed).toBe(feedColor);

  online.feed.happen(
    'donation',
    { name: 'Eve', amount: 7, formatted_amount: '$7.00' },
    'quillmarch',
  );
  await feed.getByRole('article').getByText('Eve').waitFor();

  await overlay('setOverlayOpacity(50)');
  await screen.at(...inChat).toMatch(/^#7[9a]0[de]2[67]$/);
  await screen.at(...inFeed).toMatch(/^#(6f|70)121[67]$/);
  await screen.click(...inChat);
  await screen.click(...inFeed);
  await screen.xdotool('key', 'a');
  await poll(() => heard).toEqual(['KeyPress', 'ButtonPress', 'ButtonPress', 'KeyPress']);

  await overlay(`toggleWindowEnabled('recentEvents')`);
  await screen.at(...inFeed).toBe(gameColor);
  await screen.xdotool('key', 'F9');
  await screen.at(...inChat).toBe(gameColor);
});

test('a placeholder is dragged to a new place; the overlay outlasts a collection, not a logout', async () => {
  await overlay('setOverlayOpacity(100)');
  await overlay('actions.return.setPreviewMode(true)');
  await screen.at(...inChat).not.toBe(gameColor);
  const placeholderId = await findWindow('title', 'Chat');
  await (await studio.page(placeholderId)).getByRole('heading', { name: 'Chat' }).waitFor();
  await screen.xdotool('mousemove', 900, 500, 'mousedown', 1, 'mousemove', 950, 500);
  await screen.xdotool('mousemove', 1000, 500);
  await poll(() => call('WindowsService', `getWindowBounds('${placeholderId}').x`)).toBe(840);
  await screen.xdotool('mouseup', 1, 'key', 'F9');
  await screen.at(1130, 830).toBe(chatColor);
  await game?.activate();
  await screen.at(830, 830).toBe(gameColor);
  await screen.at(1130, 830).toBe(chatColor);

  await call('SceneCollectionsService', `actions.return.create({ name: 'Other' }).then(() => 0)`);
  await overlay(`toggleWindowEnabled('recentEvents')`);
  await screen.at(...inFeed).toBe(feedColor);

  await call('UserService', 'actions.return.logOut()');
  await screen.at(1130, 830).toBe(gameColor);
  await poll(() => call('WindowsService', `state['${placeholderId}']`)).toBeUndefined();
  await poll(() => pagesAt('/chat?').length).toBe(0);
  expect(studio.log).not.toMatch(/\[error\]|not adapted/);
});
