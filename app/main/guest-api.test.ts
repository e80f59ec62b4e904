import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Subject } from 'rxjs';
import { Conversation } from 'shell/client/conversation';
import { EmbeddedPage } from 'shell/client/embedded-page';
import { FileReturnWrapper, type GuestApi, GuestApiHandler } from 'shell/client/guest-api-handler';
import { attachShell, type Ipc, type StartRecord } from 'shell/client/ipc';
import { createShell, type Shell } from 'shell/index';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { startWebSite, type WebSite } from 'test/stand-ins/web-site';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Hub, type HubParts } from './hub';

const folder = makeFolder();
let site: WebSite;
let otherSite: WebSite;
let shell: Shell;

/** This process plays the worker, with the real hub and a real browser. */
beforeAll(async () => {
  vi.stubEnv('DISPLAY', '');
  [site, otherSite, shell] = await Promise.all([
    startWebSite(),
    startWebSite(),
    createShell({
      pagesFolder: folder,
      profileFolder: makeFolder(),
      startRecord: () => ({}),
      handle: () => null,
      log: () => {},
    }),
  ]);
  const conversation = new Conversation();
  const hub = new Hub({
    worker: {
      send: (channel: string, ...args: unknown[]) => conversation.receive({ channel, args }),
    },
    shell: Promise.resolve(shell),
    log: console,
  } as unknown as HubParts);
  const invoke = async (channel: string, ...args: unknown[]) =>
    hub.handleWorker(channel, JSON.parse(JSON.stringify(args)));
  const ipc = { send: invoke, invoke, on: conversation.on.bind(conversation) };
  attachShell(ipc as unknown as Ipc, {} as StartRecord);
});
afterAll(async () => {
  await shell.quit();
  site.stop();
  otherSite.stop();
  vi.unstubAllEnvs();
});

async function load(page: EmbeddedPage, address: string) {
  const loaded = new Promise<void>(resolve => page.on('loaded', resolve));
  await page.load(address);
  await loaded;
}

async function openGuest(api: GuestApi) {
  const page = new EmbeddedPage({ enableGuestApi: true });
  onTestFinished(() => page.destroy());
  new GuestApiHandler().exposeApi(page.id, api, [site.address]);
  await load(page, site.address);
  return page;
}

/** Past the page's API object. */
const rawCall = (...methodPath: string[]) =>
  `__guestApiRequest('${JSON.stringify({ id: 'raw', methodPath, args: [] })}')`;

test('values, bytes, files and failures reach the page', async () => {
  const picture = join(folder, 'logo.png');
  writeFileSync(picture, Buffer.from([0, 255, 7]));
  const echo = vi.fn(async (...args: unknown[]) => args);
  const page = await openGuest({
    v1: {
      echo,
      file: async (name: string) => new FileReturnWrapper(join(folder, name)),
      fail: () => Promise.reject(new Error('No permission')),
      refuse: () => Promise.reject('plain'),
    },
  });
  const cases: [string, unknown][] = [
    [
      `v1.echo(undefined, NaN, { bytes: new Uint8Array([9, 0, 200]).subarray(1), inner() {} })
        .then(([a, b, c]) => [typeof a, String(b), [...c.bytes], Object.keys(c)])`,
      ['undefined', 'NaN', [0, 200], ['bytes']],
    ],
    [
      `v1.file('logo.png').then(async f => [f.name, f.type, [...new Uint8Array(await f.arrayBuffer())]])`,
      ['logo.png', 'image/png', [0, 255, 7]],
    ],
    [`v1.file('gone.png').then(() => 'read', String)`, expect.stringContaining('ENOENT')],
    ['v1.fail().catch(failure => [failure])', ['No permission']],
    ['v1.refuse().catch(failure => [failure])', ['plain']],
    [`apiReady.then(() => eval('1')).catch(e => e.message)`, 'Eval is disabled for security'],
    ['apiReady.then(confirm).catch(e => e.message)', expect.stringContaining('are disabled')],
  ];
  for (const [script, result] of cases)
    expect(await page.runScript(`quillmarchOBS.${script}`), script).toEqual(result);
  expect(echo).toHaveBeenCalledWith(undefined, Number.NaN, { bytes: new Uint8Array([0, 200]) });
});

test('callbacks outlast the answer, events come until the page ends, and a later API replaces it', async () => {
  const changed = new Subject<number>();
  let kept: ((value: string) => void)[] = [];
  const page = await openGuest({
    changed,
    keep: async (...callbacks: typeof kept) => {
      kept = callbacks;
    },
  });
  await page.runScript(`heard = [];
    quillmarchOBS.changed(value => heard.push(value)).finally(() => heard.push('settled'));
    quillmarchOBS.keep(value => heard.push('a' + value), value => heard.push('b' + value))`);
  changed.next(1);
  kept[1]('x');
  kept[0]('y');
  changed.next(2);
  await eventually(async () => expect(await page.runScript('heard')).toEqual([1, 'bx', 'ay', 2]));

  new GuestApiHandler().exposeApi(page.id, { later: async () => 'later' }, [site.address]);
  await page.runScript('quillmarchOBS.keep()');
  await load(page, `${site.address}/next`);
  expect(await page.runScript('Object.keys(quillmarchOBS)')).toEqual(['later', 'apiReady']);
  expect(await page.runScript('quillmarchOBS.later()')).toBe('later');
  page.destroy();
  await eventually(() => expect(changed.observed).toBe(false));
});

test('a path that is not a leaf of the API is refused, and nonsense is dropped', async () => {
  const page = await openGuest({ v1: { work: async () => 0, event: new Subject() } });
  await page.runScript(`answers = [];
    Object.defineProperty(window, '__guestApiReceive', { value: (_, { result }) => answers.push(result) });
    for (const text of ['', 'null', '{"id":"a","methodPath":[{"toString":0}],"args":[]}']) __guestApiRequest(text)`);
  const paths = [[], ['v1'], ['v1', 'toString'], ['v1', 'work', 'call'], ['v1', 'event', 'next']];
  for (const path of paths) await page.runScript(rawCall(...path));
  await eventually(async () =>
    expect(await page.runScript('answers')).toEqual(
      paths.map(path => `"Error: The function ${path.join('.')} does not exist!"`),
    ),
  );
});

test('frames and documents of other origins are neither heard nor answered', async () => {
  const secret = new Subject<string>();
  const act = vi.fn();
  const page = await openGuest({ secret, act });
  await page.runScript(`quillmarchOBS.secret(() => {});
    new Promise(onload => document.body.append(Object.assign(document.createElement('iframe'), {
      onload, srcdoc: ${JSON.stringify(`<script>${rawCall('act')}; top.hasTried = true</script>`)},
    }))).then(() => 0)`);
  expect(await page.runScript('hasTried')).toBe(true);

  await load(page, otherSite.address);
  expect(await page.runScript('typeof quillmarchOBS')).toBe('undefined');
  await page.runScript(`heard = 0; __guestApiReceive = () => heard++; ${rawCall('act')}`);
  secret.next('not for it');
  await page.runScript('0');
  expect(await page.runScript('heard')).toBe(0);

  await page.runScript(`location = 'about:blank'`);
  await eventually(async () => expect(await page.runScript('location.href')).toBe('about:blank'));
  await page.runScript(rawCall('act'));
  await load(page, site.address);
  await page.runScript(`quillmarchOBS.act('ours')`);
  expect(act.mock.calls).toEqual([['ours']]);
});

test.each([
  ['errors', `for (;;) reportError(1)`],
  ['long lines', `for (;;) console.log('a', 'a'.repeat(2e5))`],
  [
    'the console of a foreign frame',
    `document.body.appendChild(document.createElement('iframe')).src = foreign`,
  ],
])('a page that floods with %s is ended, and its neighbour goes on', async (_, flood) => {
  const [page, neighbour] = await Promise.all([openGuest({}), openGuest({ add: () => 2 })]);
  const foreign = `${otherSite.address.replace('127.0.0.1', 'localhost')}/noisy`;
  const failed = new Promise(resolve => page.on('failed', resolve));
  await page.runScript(`{ const foreign = '${foreign}'; setTimeout(() => { ${flood} }, 100) }`);
  expect(await failed).toBe('The page has made too many calls');
  expect(await neighbour.runScript('quillmarchOBS.add()')).toBe(2);
});

test('a call of more than a megabyte is refused before it reaches the host', async () => {
  const keep = vi.fn();
  const page = await openGuest({ keep });
  expect(await page.runScript(`quillmarchOBS.keep('a'.repeat(1.5e6)).catch(String)`)).toBe(
    'The call is too large.',
  );
  expect(keep).not.toHaveBeenCalled();
});
