import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { XServer } from 'util/desktop/x-server';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PixelFetcher } from './pixel-fetcher';

let display: PrivateDisplay;

beforeAll(async () => {
  display = await startDisplay('64x48');
});
afterAll(() => display.stop());

test('while the memory for pictures is full they come over the connection, and later through it again', async () => {
  const server = await XServer.connect(display.name, () => {});
  const shared = await server.extension('shm');
  const area = { x: 0, y: 0, width: 64, height: 48 };
  const requests = vi.spyOn(shared, 'GetImage');
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  const fetcher = new PixelFetcher(server, shared);
  async function fetch() {
    await fetcher.prepare(area);
    const { copyTo } = await fetcher.fetch(server.root, area);
    const pixels = Buffer.alloc(64 * 48 * 4, 1);
    copyTo(pixels);
    return pixels;
  }
  const picture = await fetch();

  // As the X server answers then: it writes nothing.
  fetcher.close();
  requests.mockImplementationOnce((...[, , , , , , , , , done]) => done(null, { depth: 24 }));
  await expect(fetch()).rejects.toThrow('no room');
  expect(await fetch()).toEqual(picture);
  expect(requests).toHaveBeenCalledTimes(2);
  now.mockReturnValue(10_000);
  expect(await fetch()).toEqual(picture);
  expect(requests).toHaveBeenCalledTimes(3);
  fetcher.close();
  server.client.terminate();
});
