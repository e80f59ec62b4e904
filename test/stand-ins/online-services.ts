import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { clientIdNames, hostNames, ingestNames } from 'services/hosts/table';

interface ReceivedRequest {
  /** Method and path, as "GET /configs/game_capture_list.json". */
  call: string;
  headers: NodeJS.Dict<string | string[]>;
  /** Parsed when it is JSON. */
  body: unknown;
}

/** What the studio asks while nobody is logged in, and what a plain account gets. */
const defaultAnswers: Record<string, unknown> = {
  'GET /configs/game_capture_list.json': [],
  'POST /api/v5/tarvo/log': {},
  'POST /tarvo/data/ping': {},
  'GET /api/v5/tarvo/available-features': { features: [] },
  'GET /api/v5/tarvo/login/token': { login_token: 'login-1' },
};

/** Leads a studio to one server, whichever service it asks. */
const allHostsAt = (host: string) => ({
  TARVO_HOSTS: JSON.stringify(
    Object.fromEntries([
      ...hostNames.map(name => [name, host]),
      ...ingestNames.map(name => [name, `rtmp://${host}/${name}`]),
      ...clientIdNames.map(name => [name, name]),
    ]),
  ),
});

/** Nobody listens there: the studio of a user without a network. */
export const noHosts = allHostsAt('127.0.0.1:1025');

/** Stands on this machine for all of the maker's servers. */
export async function startOnlineServices(answers: Record<string, unknown> = {}) {
  const requests: ReceivedRequest[] = [];
  const all = { ...defaultAnswers, ...answers };
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = await request.toArray();
    const text = Buffer.concat(chunks).toString();
    const isJson = request.headers['content-type'] === 'application/json';
    const call = `${request.method} ${request.url?.split('?')[0]}`;
    requests.push({ call, headers: request.headers, body: isJson ? JSON.parse(text) : text });
    const answer = all[call];
    if (answer === 'never') return;
    response.writeHead(answer === undefined ? 404 : 200, { 'content-type': 'application/json' });
    response.end(JSON.stringify(answer ?? { error: `Nobody answers ${call}` }));
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;

  return {
    requests,
    /** Leads a studio here. */
    environment: allHostsAt(`127.0.0.1:${port}`),
    async stop() {
      server.closeAllConnections();
      await new Promise(resolve => server.close(resolve));
    },
  };
}
