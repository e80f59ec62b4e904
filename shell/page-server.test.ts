/*
 * Drives a real server over a loopback port and checks whom it answers and with what. One folder,
 * server, channel and run cookie are made before the tests and shared by them, so no test may
 * close the server or change the shipped files. Requests go mostly through `ask`, which sends what
 * our own page would send; a test then bends a header or the path to see the refusal.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { makeFolder } from 'test/helpers/folder';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { getLocalFileAddress } from './client/files';
import { PageChannel } from './page-channel';
import { PageServer } from './page-server';

const folder = makeFolder();
let server: PageServer;
let port: number;
let channel: PageChannel;
let cookie: string;

const host = 'studio.localhost';
const origin = 'http://studio.localhost';
const otherOrigin = 'http://elsewhere.example';

beforeAll(async () => {
  await mkdir(join(folder, 'pages/bundles'), { recursive: true });
  await mkdir(join(folder, 'videos/.scrub'), { recursive: true });
  // The clip holds 40,000 × 10 = 400,000 bytes, and each byte is the last digit of its own offset,
  // so a part shows where it was cut. The secret lies beside the served folder, not in it.
  await Promise.all([
    writeFile(
      join(folder, 'pages/index.html'),
      '<html><head><title>Old</title><style>html { background: #000000; }</style></head></html>',
    ),
    writeFile(join(folder, 'pages/bundles/main-1a2b.js'), 'start()'),
    writeFile(join(folder, 'videos/50% #1?.mp4'), '0123456789'.repeat(40_000)),
    writeFile(join(folder, 'videos/.scrub/one.jpg'), 'picture'),
    writeFile(join(folder, 'secret.txt'), 'nobody reads this'),
  ]);
  channel = new PageChannel({ handle: (_, args) => args, log: () => {} });
  server = new PageServer({
    pagesFolder: join(folder, 'pages'),
    // Written as it is, this closing tag would end the start record's script element too early.
    startRecord: url => ({ text: `</script>${url.search}` }),
    windowAt: address =>
      address === `${origin}/?windowId=main`
        ? { channel, options: { title: 'A & <b>', backgroundColor: '#F5F8FA' } }
        : undefined,
    channels: () => [channel],
    log: (_, message) => {
      throw new Error(message);
    },
  });
  // Both rules in the answer of `listen` name the same port, so the first match is enough.
  port = Number(/127\.0\.0\.1:(\d+)/.exec(await server.listen())![1]);
  // One cookie serves for both host names, as the two differ only in their address.
  const [{ name, value }] = server.cookies;
  cookie = `${name}=${value}`;
});

afterAll(() => server.close());

/** As our own page would ask, but for the given headers. */
function ask(path: string, headers: OutgoingHttpHeaders = {}, method = 'GET', body = '') {
  return new Promise<IncomingMessage>((resolve, reject) => {
    const sent = { host, cookie, 'sec-fetch-site': 'same-origin', ...headers };
    // Node throws on a header whose value is undefined. Dropped here, `cookie: undefined` in a
    // test means that no cookie is sent at all.
    const given = Object.entries(sent).filter(([, value]) => value !== undefined);
    // No host is named for the connection, so it goes to this machine, and the Host header can
    // claim whatever a test wants.
    const call = request({ port, path, method, headers: Object.fromEntries(given) });
    call.on('response', resolve);
    // Node tells of a 101 here and not as a response. A refused upgrade comes as an ordinary
    // response with its 403.
    call.on('upgrade', (response, socket) => {
      socket.destroy();
      resolve(response);
    });
    call.on('error', reject);
    call.end(body);
  });
}

describe('only our own pages are answered', () => {
  const page = '/?windowId=main';
  const upgrade = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': 'dGhlIHNhbXBsZSBub25jZQ==',
    origin,
  };

  // Each row changes only the named headers of a request that would pass. The guess has 64 digits
  // like the real secret, 32 bytes in hex, so it gets past the comparison of lengths to that of
  // the bytes.
  test.each([
    ['our browser', {}, 200],
    ['a window that the main process leads here', { 'sec-fetch-site': 'none' }, 200],
    ['another user of the machine', { cookie: undefined }, 403],
    ['one who guesses', { cookie: `run=${'0'.repeat(64)}` }, 403],
    ['a host name that was made to lead here', { host: 'elsewhere.example' }, 403],
    ['the bare address', { host: '127.0.0.1' }, 403],
    ['a page from elsewhere', { origin: otherOrigin, 'sec-fetch-site': 'cross-site' }, 403],
    ['a link or frame in a page from elsewhere', { 'sec-fetch-site': 'cross-site' }, 403],
    ['a page of a sibling name', { 'sec-fetch-site': 'same-site' }, 403],
  ])('page for %s', async (_, headers, status) => {
    expect((await ask(page, headers)).statusCode).toBe(status);
  });

  test('the page that the browser starts with only leads on', async () => {
    // Whether the request or the address comes first makes no difference, since the server keeps
    // the address in a promise. No cookie is needed here, but the host name still counts.
    const first = ask('/first', { cookie: undefined, 'sec-fetch-site': 'none' });
    server.leadFirstPage(`${origin}${page}`);
    const { statusCode, headers } = await first;
    expect([statusCode, headers.location]).toEqual([303, `${origin}${page}`]);
    expect((await ask('/first', { host: 'elsewhere.example' })).statusCode).toBe(403);
  });

  // An upgrade must name our origin, while a plain page request may come without one. The last row
  // has the right cookie and origin and fails by its key alone.
  test.each([
    ['our page', {}, true, 101],
    ['another user of the machine', { cookie: undefined }, true, 403],
    ['a page from elsewhere', { origin: otherOrigin }, true, 403],
    ['a program without an origin', { origin: undefined }, true, 403],
    ['a host name that was made to lead here', { host: 'elsewhere.example' }, true, 403],
    ['a page that does not know its key', {}, false, 403],
  ])('messages for %s', async (_, headers, knowsKey, status) => {
    const key = channel.startPage();
    const answer = await ask(`/${knowsKey ? key : 'key'}`, { ...upgrade, ...headers });
    expect(answer.statusCode).toBe(status);
  });

  test('one who hangs up before the refusal disturbs nobody', async () => {
    const socket = connect(port, '127.0.0.1');
    await once(socket, 'connect');
    const headers = Object.entries({ host, ...upgrade }).map(
      ([name, value]) => `${name}: ${value}`,
    );
    // The two empty strings give the blank line that ends the headers. With no cookie among them,
    // the server goes on to refuse.
    socket.write(['GET /key HTTP/1.1', ...headers, '', ''].join('\r\n'));
    // A reset, not an orderly end, so that the server's 403 can meet a dead connection. An error
    // on that socket without a listener would end the whole process.
    socket.resetAndDestroy();
    expect((await ask(page)).statusCode).toBe(200);
  });

  test.each([
    ['our page', {}, 200],
    ['another user of the machine', { cookie: undefined }, 403],
    ['a page from elsewhere', { origin: otherOrigin }, 403],
    ['a program without an origin', { origin: undefined }, 403],
  ])('blocking calls for %s', async (_, headers, status) => {
    // For the host of the calls the origin decides and `sec-fetch-site` isn't read, so `same-site`
    // passes here though it is refused for a page.
    const sent = { host: `calls.${host}`, origin, 'sec-fetch-site': 'same-site', ...headers };
    const message = JSON.stringify({ id: 1, channel: 'any', args: [7], blocking: true });
    const answer = await ask(`/${channel.startPage()}`, sent, 'POST', message);
    expect(answer.statusCode).toBe(status);
    if (status === 200) expect(JSON.parse(await text(answer))).toEqual({ id: 1, value: [7] });
  });
});

test('the page begins with its start record and lets only our scripts run', async () => {
  const answer = await ask('/?windowId=main');
  const html = await text(answer);
  // The match stops at the first closing tag. It yields whole JSON only because the server writes
  // each `<` of the record as an escape, which `JSON.parse` turns back.
  const [, start] =
    /^<html><head><script type="application\/json" id="page-start">(.*?)<\/script>/.exec(html)!;
  expect(JSON.parse(start).record).toEqual({ text: '</script>?windowId=main' });
  expect(html).toContain('<title>A &amp; &lt;b></title>');
  expect(html).toContain('background: #F5F8FA;');
  // The semicolon right after the folder shows that nothing else is allowed: this start page has
  // no inline script, so no digest follows.
  expect(answer.headers['content-security-policy']).toContain(`script-src ${origin}/bundles/;`);
  expect((await ask('/?windowId=unknown')).statusCode).toBe(404);
});

test('bundles are kept for ever, and nothing beside their folder is served', async () => {
  const bundle = await ask('/bundles/main-1a2b.js');
  expect(bundle.headers['cache-control']).toBe('public, max-age=31536000, immutable');
  expect(bundle.headers['content-type']).toContain('text/javascript');
  // With the slash encoded, the dots are no path segment of their own, and parsing the URL leaves
  // them in place. So it is the file sender that has to refuse them.
  for (const path of ['/..%2fsecret.txt', '/bundles/%2e%2e%2f%2e%2e%2fsecret.txt', '/bundles/']) {
    expect([path, (await ask(path)).statusCode! >= 400]).toEqual([path, true]);
  }
});

describe('local files', () => {
  const addressOf = (name: string) => getLocalFileAddress(join(folder, name));
  // Percent sign, space, hash and question mark all have a meaning in an address, so the name
  // arrives whole only if each is encoded.
  const clip = addressOf('videos/50% #1?.mp4');

  test('pictures and videos come without any rights, in parts when asked', async () => {
    const picture = await ask(addressOf('videos/.scrub/one.jpg'));
    expect(await text(picture)).toBe('picture');
    expect(picture.headers).toMatchObject({
      'content-type': 'image/jpeg',
      'content-security-policy': 'sandbox',
      'x-content-type-options': 'nosniff',
    });
    expect(await text(await ask(`${clip}?time=5`, { range: 'bytes=2-4' }))).toBe('234');
    expect((await ask(clip, { cookie: undefined })).statusCode).toBe(403);
  });

  // An open range is cut to 262,144 bytes: from 10 it ends at 10 + 262,144 − 1 = 262,153, or at
  // the file's last byte, 399,999, if that comes first. A range with an end is given in full, even
  // when longer.
  test.each([
    ['bytes=10-', 'bytes 10-262153/400000'],
    ['bytes=399990-', 'bytes 399990-399999/400000'],
    ['bytes=0-300000', 'bytes 0-300000/400000'],
  ])('the range %s is answered with %s', async (range, answered) => {
    const part = await ask(clip, { range });
    // Only the headers matter; an unread body would hold its connection open.
    part.resume();
    expect(part.headers['content-range']).toBe(answered);
  });

  test('nothing else is served, whatever it is called', async () => {
    await symlink(join(folder, 'secret.txt'), join(folder, 'link.png'));
    await mkdir(join(folder, 'folder.png'));
    // Opening a pipe to read waits until somebody writes, so a server that opened it without a
    // look at its kind would hang here.
    execFileSync('mkfifo', [join(folder, 'pipe.mp3')]);
    const names = ['secret.txt', 'link.png', 'folder.png', 'pipe.mp3', 'missing.mp4'];
    const relative = getLocalFileAddress('styles/app-icon.svg');
    for (const path of [...names.map(addressOf), relative, '/local/%E0', '/local/%2Fa%00.png']) {
      expect([path, (await ask(path)).statusCode]).toEqual([path, 404]);
    }
  });
});
