import { isTestRun } from './build-mode';
import { isLoopback, isPlaceholder } from './host-names';
import { startPatience } from './patience';

/** A request fails when nothing has come for this long. */
export const silenceLimit = 15_000;
/** In bytes a millisecond. How far a body has got can't be seen, so it gets the time of a slow line. */
const slowestUpload = 32;

/** No request has left, and the log has said why. */
export class HostNotSetError extends Error {
  constructor(host: string) {
    super(`The host ${host} is not set`);
  }
}

const reportedHosts = new Set<string>();

let log: ((line: string) => void) | null = null;

/** From now on each request leaves its traces there. */
export function logRequests(to: typeof log) {
  log = to;
}

async function logged(name: string, request: Promise<Response>): Promise<Response> {
  log?.(`HTTP REQUEST ${name}`);
  try {
    const response = await request;
    log?.(`HTTP REQUEST COMPLETED ${name} ${response.status}`);
    return response;
  } catch (error) {
    log?.(`HTTP REQUEST FAILED ${name}`);
    throw error;
  }
}

/** Throws for a host that nothing may be sent to. A test reaches this machine alone. */
export function requireHostSet(address: string) {
  const { host } = new URL(address);
  const isOutOfBounds = isTestRun() && host !== '' && !isLoopback(host);
  if (!isPlaceholder(host) && !isOutOfBounds) return;
  if (!reportedHosts.has(host))
    console.info(`${host} is not set in TARVO_HOSTS: it gets no requests`);
  reportedHosts.add(host);
  throw new HostNotSetError(host);
}

/** `fetch` for everything outside: it leaves out hosts that are not set, and never waits for ever. */
export async function sendRequest(
  request: RequestInfo | URL,
  init: RequestInit = {},
  limit = silenceLimit,
): Promise<Response> {
  const address = request instanceof Request ? request.url : String(request);
  requireHostSet(address);

  const silence = new AbortController();
  const awaitProgress = <T>(progress: Promise<T>, milliseconds = limit) => {
    const giveUp = () =>
      silence.abort(new Error(`${new URL(address).host} was silent for ${limit / 1000} s`));
    return progress.finally(startPatience(milliseconds, giveUp).end);
  };
  const ownSignal = init.signal ?? (request instanceof Request ? request.signal : null);
  const signal = ownSignal ? AbortSignal.any([ownSignal, silence.signal]) : silence.signal;
  const method = init.method ?? (request instanceof Request ? request.method : 'GET');
  const response = await awaitProgress(
    logged(`${method} ${address}`, fetch(request, { ...init, signal })),
    limit + (sizeOf(init.body) || announcedSize(init)) / slowestUpload,
  );
  return watchBody(response, awaitProgress);
}

/** The time runs only while somebody waits for the next piece. */
function watchBody(response: Response, awaitProgress: <T>(progress: Promise<T>) => Promise<T>) {
  const { body, url, redirected } = response;
  if (!body) return response;
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;
  const watched = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        // Through the response, which cancels its body when it is collected.
        reader ??= response.body!.getReader();
        const { done, value } = await awaitProgress(reader.read());
        if (done) controller.close();
        else controller.enqueue(value);
      },
      cancel: reason => (reader ?? body).cancel(reason),
    },
    { highWaterMark: 0 },
  );
  return Object.defineProperties(new Response(watched, response), {
    url: { value: url },
    redirected: { value: redirected },
  });
}

const announcedSize = ({ headers }: RequestInit) =>
  Number(new Headers(headers).get('Content-Length'));

function sizeOf(body: RequestInit['body']): number {
  if (!body) return 0;
  if (typeof body === 'string') return body.length;
  if (body instanceof URLSearchParams) return String(body).length;
  if (body instanceof Blob) return body.size;
  if (body instanceof FormData)
    return [...body.values()].reduce((sum, part) => sum + sizeOf(part), 0);
  return 'byteLength' in body ? body.byteLength : 0;
}
