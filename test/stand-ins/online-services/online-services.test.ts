import { execFile } from 'node:child_process';
import { createServer } from 'node:http';
import { promisify } from 'node:util';
import { io } from 'socket.io-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Fault, type OnlineServices, startOnlineServices } from '.';
import { challengeOf } from './maker/logins';
import { listen } from './server';

let online: OnlineServices;

beforeEach(async () => {
  online = await startOnlineServices();
});

afterEach(() => online.stop());

const verifier = '0f'.repeat(64);
const bearer = (token: string) => ({ authorization: `Bearer ${token}` });

const askMaker = (path: string, headers = bearer(online.account.apiToken)) =>
  fetch(`${online.originOf('maker')}/api/v5/${path}`, { headers });

const exchange = (query: string) =>
  fetch(`${online.originOf('maker')}/api/v5/tarvo/auth/data?${query}`);

const askTwitch = (path: string, headers = {}) =>
  fetch(`${online.originOf('twitch')}/helix/${path}`, {
    headers: {
      'client-id': JSON.parse(online.environment.TARVO_HOSTS).twitchClientId,
      ...bearer(online.account.links.twitch!.token),
      ...headers,
    },
  });

/** Opens the login page as a studio does, and gives the query of the callback. */
async function logIn() {
  const callback = createServer();
  const { host, stop } = await listen(callback);
  const called = new Promise<URLSearchParams>(resolve =>
    callback.once('request', (request, response) => {
      response.end(() => resolve(new URLSearchParams(request.url!.slice(1))));
    }),
  );
  const query = '_=1&skip_splash=true&external=desktop&youtube&force_verify&origin=tarvo';
  const flow = `port=${host.split(':')[1]}&code_challenge=${challengeOf(verifier)}&code_flow=true`;
  const address = `${online.originOf('maker')}/tarvo/login?${query}&${flow}`;
  await promisify(execFile)('xdg-open', [address], { env: online.environment });
  return called.finally(stop);
}

test('the challenge is that of the example in RFC 7636', () => {
  expect(challengeOf('dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk')).toBe(
    'E9Melhoa2OwvFrEMTJguCHaoeK1t8URWbuGJSstw-cM',
  );
});

test('a login gives its record once, and only for its own verifier and code', async () => {
  const code = (await logIn()).get('code');
  expect((await exchange(`code_verifier=${'1f'.repeat(64)}&code=${code}`)).ok).toBe(false);
  expect((await exchange(`code_verifier=${verifier}&code=other`)).ok).toBe(false);
  expect(online.takeMistakes()).toHaveLength(2);

  const { data } = await (await exchange(`code_verifier=${verifier}&code=${code}`)).json();
  const info = await (await askMaker('restream/user/info', bearer(data.oauth_token))).json();
  expect(info.youtube_account.access_token).toBe(data.platform_token);
  expect(online.secrets).toEqual(
    expect.arrayContaining([code, data.token, data.oauth_token, data.platform_token]),
  );
  expect((await exchange(`code_verifier=${verifier}&code=${code}`)).status).toBe(403);
});

test('a denied login links nothing and gives no record', async () => {
  online.browser.answer = null;
  const [callback] = await Promise.all([logIn(), online.browser.click('Deny')]);
  expect(callback.get('success')).toBe('false');
  expect((await exchange(`code_verifier=${verifier}&code=`)).status).toBe(403);
  expect(online.account.links).toEqual({});
});

test.each([
  { name: 'an unknown path', ask: () => askTwitch('nothing') },
  { name: 'a missing parameter', ask: () => askTwitch('users') },
  { name: 'another client', ask: () => askTwitch('users?id=1001', { 'client-id': 'other' }) },
  {
    name: 'a token of another service',
    ask: () => askTwitch('users?id=1001', bearer(online.account.apiToken)),
  },
  {
    name: 'a missing field',
    ask: () =>
      fetch(`${online.originOf('maker')}/api/v5/tarvo/log`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: '{"data":"{}"}',
      }),
  },
])('$name is refused and fails the test', async ({ ask }) => {
  online.account.link('twitch');
  expect((await ask()).ok).toBe(false);
  await expect(online.stop()).rejects.toThrow('Wrong calls were made');
  online = await startOnlineServices();
});

test('an expired token is refused until it is renewed, and is no mistake', async () => {
  online.account.link('twitch');
  online.expireTokens('twitch');
  expect((await askTwitch('users?id=1001')).status).toBe(401);
  await askMaker('tarvo/twitch/refresh');
  expect((await askTwitch('users?id=1001')).status).toBe(200);
});

test.each<[Fault, string]>([
  ['nothing', 'TimeoutError'],
  ['hang-up', 'TypeError'],
  ['cut', 'TypeError'],
  ['html', 'SyntaxError'],
])('the fault %s strikes as often as it was told', async (fault, name) => {
  const address = `${online.originOf('maker')}/configs/game_capture_list.json`;
  const read = async (signal?: AbortSignal) => (await fetch(address, { signal })).json();
  online.fail(/game_capture_list/, fault, 1);
  const limit = fault === 'nothing' ? AbortSignal.timeout(1000) : undefined;
  await expect(read(limit)).rejects.toMatchObject({ name });
  expect(await read()).toEqual([]);
});

test('the socket admits its own tokens, and tells of what the dashboard links', async () => {
  const connect = (token: string) =>
    io(`${online.originOf('io')}?token=${token}`, { transports: ['websocket'], forceNew: true });
  const stranger = connect(online.account.apiToken);
  await new Promise(resolve => stranger.on('connect_error', resolve));
  expect(online.takeMistakes()).toHaveLength(1);

  const socket = connect((await (await askMaker('tarvo/socket-token')).json()).socket_token);
  const event = new Promise(resolve => socket.on('event', resolve));
  await vi.waitFor(() => expect(online.events.connections).toBe(1), 10_000);
  await online.browser.open(`${online.originOf('maker')}/dashboard#/settings`);
  await online.browser.click('Link Kick');
  expect(await event).toMatchObject({ type: 'account_merged', for: 'kick_account' });
  socket.close();
});
