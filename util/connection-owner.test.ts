import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isFromOwnUser } from './connection-owner';

test.each(['127.0.0.1', '::ffff:127.0.0.1'])('at %s only the own user is let in', async host => {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const script = `require('net').connect(${port}, '${host}').resume()`;
  const visit = async (user: object) => {
    const client = execFile(process.execPath, ['-e', script], { ...user, cwd: '/' });
    const [socket] = (await once(server, 'connection')) as [Socket];
    const isOwn = isFromOwnUser(socket);
    client.kill();
    await once(socket.resume(), 'close');
    return [isOwn, isFromOwnUser(socket)];
  };
  expect(await visit({})).toEqual([true, false]);

  // Root can play another user; everybody else is one for a studio of another.
  const isRoot = process.getuid!() === 0;
  if (!isRoot) vi.spyOn(process, 'getuid').mockReturnValue(1);
  expect(await visit(isRoot ? { uid: 65534, gid: 65534 } : {})).toEqual([false, false]);
});
