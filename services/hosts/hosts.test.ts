import { startWorker } from 'services/core/worker.fixture';
import type { HostsService, UrlService } from 'services/hosts';
import { expect, test } from 'vitest';
import { schemeOf } from './addresses';

async function addressesWith(env: Record<string, string>) {
  const worker = await startWorker(() => [import('services/hosts'), import('services/i18n')], {
    env,
  });
  const hosts = worker.getService<HostsService>('HostsService');
  const urls = worker.getService<UrlService>('UrlService');
  // Views name their pages without the services.
  const { getAddress } = await import('services/hosts');
  expect(urls.getQuillmarchPage('/a')).toBe(getAddress('quillmarch', '/a'));
  return [urls.getQuillmarchApi('log'), hosts.io, hosts.overlays];
}

test('the environment chooses the servers', async () => {
  const overlays = 'overlays.quillmarch.example';
  expect(await addressesWith({})).toEqual([
    'https://quillmarch.example/api/v5/tarvo/log',
    'https://sockets.quillmarch.example',
    overlays,
  ]);
  expect(await addressesWith({ QMD_USE_BETA: '1' })).toEqual([
    'https://beta.quillmarch.example/api/v5/tarvo/log',
    'https://beta.quillmarch.example',
    overlays,
  ]);
  expect(await addressesWith({ QMD_USE_BETA: '1', TARVO_USE_LOCAL_HOST: '1' })).toEqual([
    'http://quillmarch.localhost/api/v5/tarvo/log',
    'http://io.quillmarch.localhost:4567',
    overlays,
  ]);
});

test("an operator's entries lie over the defaults, to which a test run never falls back", async () => {
  const TARVO_HOSTS = JSON.stringify({ quillmarch: 'studio.org', io: '127.0.0.1:2' });
  expect(await addressesWith({ TARVO_HOSTS })).toEqual([
    'https://studio.org/api/v5/tarvo/log',
    'http://127.0.0.1:2',
    'overlays.quillmarch.example',
  ]);
  const { isKnownAddress } = await import('./addresses');
  const addresses = [
    'https://studio.org/a',
    'https://studio.org.evil.com/a',
    'http://127.0.0.1:9/',
  ];
  expect(addresses.map(isKnownAddress)).toEqual([true, false, false]);
  await expect(addressesWith({ TARVO_HOSTS, BUILD_MODE: 'test' })).rejects.toThrow(
    'TARVO_HOSTS has no entry "overlays"',
  );
});

test('only this machine is spoken to without encryption', () => {
  const hosts = [
    '127.0.0.1:80',
    'localhost',
    'a.localhost:1',
    '127.0.0.1.evil.com',
    'localhost.com',
  ];
  expect(hosts.map(schemeOf)).toEqual(['http://', 'http://', 'http://', 'https://', 'https://']);
});
