/*
 * Runs a Service as an HTTP server on this machine. Each request is read whole, recorded in the
 * shared Traffic and checked for a fault that a test has planned. Without one, the first route
 * that fits answers; with one, misbehave sends something else or nothing. Routes say no by
 * throwing, and the service shapes the JSON for it.
 */
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Fault, Faults } from './faults';
import { page } from './pages';
import { json, Mistake, noContent, Refusal, Reply } from './replies';
import { ReceivedRequest } from './request';

/**
 * By method and path, as "GET /videos/:id"; the first that fits answers. A route gets what stands
 * for each ":name", and for a "*", which takes the rest of the path.
 */
export type Routes = Record<string, (request: ReceivedRequest, ...segments: string[]) => unknown>;

export interface Service {
  routes: Routes;
  /** The JSON in which it says no. */
  describe(refusal: Refusal): unknown;
}

/** What the servers of one stand-in share. */
export interface Traffic {
  requests: ReceivedRequest[];
  noteMistake(mistake: string): void;
  faults: Faults;
}

/** On a free port of this machine. */
export async function listen(server: Server) {
  // Port 0 lets the system choose a free one, which can be read from the address once the server
  // listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return {
    host: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stop() {
      // close waits for open connections, and the fault "nothing" leaves such a one behind, so
      // they are ended first.
      server.closeAllConnections();
      await new Promise(resolve => server.close(resolve));
    },
  };
}

export function serve(service: Service, { requests, faults, noteMistake }: Traffic) {
  const routes = compile({ ...commonRoutes, ...service.routes });

  async function answer(request: ReceivedRequest): Promise<Reply> {
    try {
      const result = await route(routes, request);
      return result instanceof Reply ? result : json(result);
    } catch (error) {
      // An error that is no Refusal, such as a TypeError in a route, becomes a Mistake with status
      // 500 and is noted too.
      const refusal = error instanceof Refusal ? error : new Mistake(String(error), 500);
      if (refusal instanceof Mistake) noteMistake(`${request.call}: ${refusal.message}`);
      return json(service.describe(refusal), refusal.status);
    }
  }

  return listen(
    createServer(async (message, response) => {
      const request = await ReceivedRequest.read(message).catch(() => null);
      if (!request) return response.destroy(); // its sender has gone
      requests.push(request);
      const fault = faults.take(request.call);
      // With "done-503" the route does its work and only the answer is lost. Under any other fault
      // the route does not run, so the state stays as it was.
      const isDone = fault === undefined || fault === 'done-503';
      const reply = isDone ? await answer(request) : undefined;
      // The wait comes after the route, so what the call changed can already be seen while its
      // answer is held back.
      await faults.waitForRelease(request.call);
      if (fault === undefined) send(response, reply!);
      else misbehave(response, fault, service);
    }),
  );
}

/** What browsers ask of every site, and how anyone can see that a host is there. */
const commonRoutes: Routes = { 'GET /favicon.ico': noContent, 'HEAD /': noContent };

const compile = (routes: Routes) =>
  Object.entries(routes).map(([pattern, handle]) => {
    // "GET /vi/:id/:file" becomes "^GET /vi/([^/]+)/([^/]+)$". Dots are escaped first, or the one
    // in "(.*)" would be escaped as well.
    const expression = pattern
      .replaceAll('.', '\\.')
      .replace(/:\w+/g, '([^/]+)')
      .replace('*', '(.*)');
    return { expression: new RegExp(`^${expression}$`), handle };
  });

function route(routes: ReturnType<typeof compile>, request: ReceivedRequest) {
  for (const { expression, handle } of routes) {
    const match = expression.exec(request.call);
    // Segments are decoded only after the match, so an encoded slash stays within its segment.
    if (match) return handle(request, ...match.slice(1).map(decodeURIComponent));
  }
  throw new Mistake('Nobody answers this call', 404);
}

function send(response: ServerResponse, { status, headers, body }: Reply) {
  response.statusCode = status;
  for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
  response.end(body);
}

function misbehave(response: ServerResponse, fault: Fault, service: Service): void {
  if (fault === 'nothing') return;
  if (fault === 'hang-up') {
    response.destroy();
  } else if (fault === 'done-503') {
    misbehave(response, 503, service);
  } else if (fault === 'html') {
    send(response, page('Down for maintenance', 'We will be back soon.'));
  } else if (fault === 'cut') {
    // Promises 1000 bytes but breaks off after a few. The connection is destroyed only once these
    // are written, so the studio sees a body that was cut.
    response.writeHead(200, { 'content-type': 'application/json', 'content-length': 1000 });
    response.write('{"data":[{"id":"', () => response.destroy());
  } else if (typeof fault === 'number') {
    // A bare number is turned into a full fault and goes round again, to the last branch.
    misbehave(response, { status: fault, message: 'This call was told to fail' }, service);
  } else if ('body' in fault) {
    send(response, json(fault.body, fault.status));
  } else {
    const { status, message, reason } = fault;
    send(response, json(service.describe(new Refusal(status, message, reason)), status));
  }
}
