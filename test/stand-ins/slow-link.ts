import { once } from 'node:events';
import net from 'node:net';
import { timeUntil } from 'util/time';

/** A way to a port of this machine that carries only so many kilobits a second towards it. */
export async function startSlowLink(port: number, kilobits: number) {
  const sockets = new Set<net.Socket>();
  const link = net.createServer({ highWaterMark: 1 }, client => {
    const server = net.connect(port, '127.0.0.1');
    for (const socket of [client, server]) sockets.add(socket.on('error', () => {}));
    server.pipe(client);
    let freeAt = 0;
    client.on('data', data => {
      server.write(data);
      client.pause();
      // A timer that came late doesn't slow the link down.
      freeAt = Math.max(freeAt, performance.now() - 100) + (data.length * 8) / kilobits;
      setTimeout(() => client.resume(), timeUntil(freeAt));
    });
    client.on('close', () => server.end());
  });
  await once(link.listen(0, '127.0.0.1'), 'listening');
  return {
    port: (link.address() as net.AddressInfo).port,
    close() {
      link.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
