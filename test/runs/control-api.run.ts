/*
 * Reaches the studio's control API over its TCP port, its named pipe, a websocket and a paired
 * phone, and checks who is served, who is refused and when the servers pause. The first test opens
 * the settings page, sets the websocket port and reads the token; the later ones rely on all
 * three, so they cannot run alone. The scenes made in the second test are still there when the
 * last one converts the collection.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer as createWebServer } from 'node:http';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { ApiClient, connectPhone, isListening, requestLine } from 'test/helpers/api-client';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox } from 'test/helpers/editor';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { findFreePort } from 'test/helpers/free-port';
import { type Color, Preview } from 'test/helpers/preview';
import { openSettings, showCategory } from 'test/helpers/settings';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { listen } from 'test/stand-ins/online-services/server';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;
let preview: Preview;
let settings: Page;
let apiPort: number;
let websocketPort: number;
/**
 * Read from the settings in the first test, used to sign in over the websocket, and at the end
 * looked for in the logs, where it must not appear.
 */
let token: string;

/**
 * The member is pasted in as code, so it can be a property or a call with its arguments.
 */
const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);

const press = (name: string) => settings.getByRole('button', { name, exact: true }).click();

beforeAll(async () => {
  [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
  [apiPort, websocketPort] = [await findFreePort(), await findFreePort()];
  const environment = { ...display.environment, ...online.environment };
  studio = new RunningStudio({ environment, apiPort });
  preview = await Preview.find(studio);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), online.stop()]);
});

test('a search leaves the clients alone; the Developer page stops the servers until it goes', async () => {
  const client = await ApiClient.connect(apiPort);
  await read('UserService', "actions.return.startAuth('twitch', 'external')");
  settings = await openSettings(studio, 'General');
  const search = settings.getByRole('textbox', { name: 'Search' });
  await search.fill('Pipe Name');
  await settings.getByRole('main', { name: 'Developer' }).waitFor();
  await search.fill('');
  await showCategory(settings, 'General');
  // An answer here proves the connection outlived the search, although the search had brought up
  // the Developer page.
  await client.call('ScenesService', 'activeSceneId');
  await showCategory(settings, 'Developer');
  await eventually(() => expect(client.isClosed).toBe(true));
  const port = settings.getByRole('spinbutton', { name: 'Port' });
  // The port stays locked until its server is switched on, so the box has to be ticked before the
  // port is filled in.
  expect(await port.isDisabled()).toBe(true);
  await settings.getByRole('checkbox', { name: 'Enabled' }).last().check();
  await port.fill(String(websocketPort));
  await press('Update');
  token = await waitFor('the token', () => settings.getByLabel('API Token').inputValue());
  await press('Convert and Export Overlay');
  await settings.getByText('is not a dual output scene collection').waitFor();
  // Update has been pressed, but the Developer page is still showing, so neither the old port nor
  // the new one may answer yet.
  expect([await isListening(apiPort), await isListening(websocketPort)]).toEqual([false, false]);

  await showCategory(settings, 'Remote Control');
  expect(await settings.getByRole('textbox', { name: 'Port' }).inputValue()).toBe(
    `${websocketPort}`,
  );
  await eventually(async () => expect(await isListening(websocketPort)).toBe(true));
});

test('scenes are switched over every road: the preview follows, and every client hears of it', async () => {
  await settings.getByRole('switch', { name: 'Allow Controller app connections' }).click();
  await settings.getByText('No devices connected').waitFor();
  const phone = connectPhone(online, "Ann's phone");
  await settings.getByText("Ann's phone").waitFor();
  const websocket = await ApiClient.connectWebsocket(`ws://127.0.0.1:${websocketPort}/api`);
  await websocket.call('TcpServerService', 'auth', token);
  // Each road gets a color of its own, so the preview tells whose switch took effect.
  const roads: [ApiClient, Color][] = [
    [await ApiClient.connect(apiPort), [255, 0, 0]],
    [await ApiClient.connect(join(studio.userData, 'tarvo')), [0, 255, 0]],
    [websocket, [0, 0, 255]],
    [phone, [255, 255, 0]],
  ];
  // Every client asks for the event before the first switch; one that asked later would miss
  // switches from the expected list.
  for (const [client] of roads) await client.call('ScenesService', 'sceneSwitched');

  const switches: object[] = [];
  for (const [client, [red, green, blue]] of roads) {
    const name = `${[red, green, blue]}`;
    // Builds alpha, blue, green, red. For yellow, 255, 255, 0, this gives 0xff00ffff. Adding keeps
    // the number positive, whereas a bitwise or with 0xff000000 would turn it negative in
    // JavaScript.
    const color = 0xff000000 + (blue << 16) + (green << 8) + red;
    const { id, resourceId } = await client.call('ScenesService', 'createScene', name);
    const item = await client.call(resourceId, 'createAndAddSource', name, 'color_source', {
      color,
    });
    expect(await client.call(resourceId, 'getItem', item.id)).toMatchObject({ name });
    await client.call('ScenesService', 'makeSceneActive', id);
    await preview.shows(300, 300, [red, green, blue]);
    switches.push({ resourceId: 'ScenesService.sceneSwitched', data: { name } });
  }
  for (const [client] of roads) {
    // The lengths must agree too, so an event that arrives twice fails as surely as one that is
    // lost. Clients also hear of the switches they made themselves.
    await eventually(() => expect(client.events).toMatchObject(switches));
    await client.call('UserService', 'state');
    expect(client.text).not.toContain(online.account.apiToken);
  }

  await press('Disconnect');
  await settings.getByText('No devices connected').waitFor();
});

test('a web page posts a request forty times, and none is carried out', async () => {
  // On the way to the port, to see that they do arrive.
  let posts = 0;
  // Passes bytes on in both directions and looks at the first chunk of each connection, so a
  // connection counts once at most.
  const passage = createServer(socket => {
    const onward = connect(apiPort, '127.0.0.1');
    socket.once('data', chunk => {
      if (chunk.includes('POST /')) posts++;
    });
    socket.pipe(onward).pipe(socket);
    // A socket error without a listener would end the test process, and the API may well cut these
    // connections off.
    for (const end of [socket, onward]) end.on('error', () => socket.destroy());
  });
  const passagePort = await findFreePort();
  await once(passage.listen(passagePort, '127.0.0.1'), 'listening');
  // The line break in front puts the request on a line of its own within the body, where a server
  // that reads line by line could take it for a command.
  const request = `\n${requestLine(1, 'ScenesService', 'createScene', 'Intruder')}`;
  // Text and Blob take turns because the browser sends a content type with the text but none with
  // an untyped Blob. A refused post is caught, so the loop still reaches forty.
  const page = `<script type="module">
    const text = ${JSON.stringify(request)};
    for (let count = 0; count < 40; count++) {
      const body = count % 2 ? new Blob([text]) : text;
      await fetch('http://127.0.0.1:${passagePort}/', { method: 'POST', mode: 'no-cors', body }).catch(() => {});
    }
    fetch('/done');
  </script>`;
  let isDone = false;
  const site = await listen(
    createWebServer(({ url }, response) => {
      // Any address gets the same page, and once /done has been asked for, later requests leave
      // the flag true.
      isDone ||= url === '/done';
      response.setHeader('content-type', 'text/html').end(page);
    }),
  );
  onTestFinished(() => site.stop().finally(() => passage.close()));

  const client = await ApiClient.connect(apiPort);
  const scene = (await client.call('ScenesService', 'activeScene')).resourceId;
  const url = `http://${site.host}/`;
  // The page is opened by the studio's own browser source, so the posts come from the same machine
  // as the API.
  const item = await client.call(scene, 'createAndAddSource', 'Page', 'browser_source', { url });
  await waitFor('the page to end', () => isDone, 50_000);
  await client.call(item.resourceId, 'remove');
  // Without this count, a missing Intruder could just mean that no post had arrived.
  expect(posts).toBeGreaterThanOrEqual(40);
  expect(JSON.stringify(await client.call('ScenesService', 'scenes'))).not.toContain('Intruder');
});

test('a conversion outlasts the Developer page, and clients come back after it', async () => {
  await read('DualOutputService', 'convertSingleOutputToDualOutputCollection()');
  await showCategory(settings, 'Developer');
  await press('Assign');
  await answerBox(settings, 'Successfully converted', 'OK');
  const client = await ApiClient.connect(apiPort);
  // The call is repeated, as the first tries may come before the studio is ready to answer.
  const { nodes } = await eventually(() => client.call('ScenesService', 'activeScene'));
  expect(nodes).toMatchObject([{ display: 'horizontal' }, { display: 'horizontal' }]);

  await read('DualOutputService', 'convertSingleOutputToDualOutputCollection()');
  const overlay = join(makeFolder(), 'Plain.overlay');
  await read('CollectionToolsService', `actions.convertAndExport('gone', false, '${overlay}')`);
  await answerBox(settings, `to ${overlay}`, 'OK');
  expect(existsSync(overlay)).toBe(true);

  // The studio is closed before its log is read, so errors during closing count as well.
  await studio.close();
  expect(studio.log).not.toMatch(/\[error\]/);
  expect(studio.log + studio.output).not.toContain(token);
});
