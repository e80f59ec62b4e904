import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';

/** Below those that the system hands out, so that no connection takes it before its server is up. */
export async function findFreePort(): Promise<number> {
  for (;;) {
    const port = randomInt(11_000, 28_000);
    const server = createServer().listen(port, '127.0.0.1');
    if (!(await once(server, 'listening').catch(() => null))) continue;
    await once(server.close(), 'close');
    return port;
  }
}
