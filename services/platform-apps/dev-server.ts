import { once } from 'node:events';
import { realpath } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, sep } from 'node:path';

/** Serves the folder of an unpacked app to this machine. */
export class DevServer {
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch(() => response.writeHead(404).end());
  });

  constructor(private readonly folder: string) {}

  /** Gives the port, which the system picks for 0. */
  async listen(port: number): Promise<number> {
    await once(this.server.listen(port, '127.0.0.1'), 'listening');
    return (this.server.address() as AddressInfo).port;
  }

  stopListening() {
    this.server.close();
    this.server.closeAllConnections();
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    // Any site can have its own name lead to this machine.
    if (!/^localhost(:\d+)?$/.test(request.headers.host ?? ''))
      return response.writeHead(403).end();

    const { pathname } = new URL(request.url!, 'http://localhost');
    const root = await realpath(this.folder);
    // `send` would follow a link out of the folder.
    const file = await realpath(join(root, decodeURIComponent(pathname)));
    if (!file.startsWith(root + sep)) return response.writeHead(403).end();

    const { default: send } = await import('send');
    send(request, pathname, { root, index: false }).pipe(response);
  }
}
