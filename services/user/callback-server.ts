import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What the login page has told at its end. */
export interface LoginOutcome {
  hasFailed: boolean;
  code?: string;
  reason?: string;
}

/** Nothing while the login goes on. */
export function readOutcome(address: string): LoginOutcome | undefined {
  const base = 'http://127.0.0.1';
  if (!URL.canParse(address, base)) return undefined;
  const { success, reason, code } = Object.fromEntries(new URL(address, base).searchParams);
  if (!success) return undefined;
  const hasFailed =
    success === 'false' || reason === 'connected_with_another_account' || reason === 'unknown';
  return hasFailed ? { hasFailed, reason } : { hasFailed, code };
}

/** Any page of the web can ask this machine for a picture or a frame. */
const isVisit = ({ headers }: IncomingMessage) =>
  (headers['sec-fetch-dest'] ?? 'document') === 'document';

/**
 * Waits on a free port of this machine for the user's browser to come back from the login page, and
 * sends it on to `nextPage`. The port is free again after that, or when `signal` says so.
 */
export async function startCallbackServer(
  nextPage: (outcome: LoginOutcome) => string,
  signal: AbortSignal,
) {
  const server = createServer();
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const close = () => server.close().closeAllConnections();
  if (signal.aborted) close();
  signal.throwIfAborted();

  const outcome = new Promise<LoginOutcome>((resolve, reject) => {
    const giveUp = () => {
      close();
      reject(signal.reason);
    };
    signal.addEventListener('abort', giveUp);
    server.on('request', (request, response) => {
      const told = isVisit(request) ? readOutcome(request.url ?? '') : undefined;
      if (!told) return void response.end('Success');
      signal.removeEventListener('abort', giveUp);
      // Browsers keep spare connections open.
      response.once('close', close);
      response.writeHead(302, { Location: nextPage(told), Connection: 'close' }).end();
      resolve(told);
    });
  });
  return { port: (server.address() as AddressInfo).port, outcome };
}
