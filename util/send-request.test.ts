import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setEnvironment } from './build-mode';
import { HostNotSetError, logRequests, sendRequest } from './send-request';
import { sleep } from './time';

const limit = 400;

async function serve(answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

const read = async (address: string) => (await sendRequest(address, {}, limit)).text();

test.each<[string, RequestListener]>([
  ['before its answer', () => {}],
  ['in the middle of the body', (_, response) => response.write('half')],
])('a server that is silent %s fails the request', async (_, answer) => {
  await expect(read(await serve(answer))).rejects.toThrow('was silent for 0.4 s');
});

test('neither a slow answer nor a slow reader is silence', async () => {
  const address = await serve(async (_, response) => {
    for (const digit of '0123456789') await sleep(limit / 8).then(() => response.write(digit));
    response.end();
  });
  const unread = await sendRequest(address, {}, limit);
  expect(await read(address)).toBe('0123456789');
  expect([unread.url, await unread.text()]).toEqual([address, '0123456789']);
});

test('each request and its outcome can be logged', async () => {
  const lines: string[] = [];
  logRequests(line => lines.push(line));
  onTestFinished(() => logRequests(null));
  const address = await serve(({ method }, response) => {
    if (method === 'PUT') response.destroy();
    else response.writeHead(404).end();
  });
  await sendRequest(address);
  await expect(sendRequest(new Request(address, { method: 'PUT' }))).rejects.toThrow();
  expect(lines).toEqual([
    `HTTP REQUEST GET ${address}`,
    `HTTP REQUEST COMPLETED GET ${address} 404`,
    `HTTP REQUEST PUT ${address}`,
    `HTTP REQUEST FAILED PUT ${address}`,
  ]);
});

test('nothing leaves for a host that is not set, nor from a test for any other machine', async () => {
  const fetch = vi.spyOn(globalThis, 'fetch');
  const log = vi.spyOn(console, 'info').mockImplementation(() => {});
  setEnvironment({ BUILD_MODE: 'production' });
  for (const path of ['one', 'two']) {
    await expect(sendRequest(`https://maker.example/${path}`)).rejects.toThrow(HostNotSetError);
  }
  expect(log).toHaveBeenCalledOnce();
  setEnvironment({ BUILD_MODE: 'test' });
  await expect(sendRequest('https://api.platform.invalid/')).rejects.toThrow(HostNotSetError);
  expect(fetch).not.toHaveBeenCalled();
});
