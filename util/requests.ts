import { HostNotSetError, sendRequest } from './send-request';

export { sendRequest };

/** What a refused request with a JSON answer rejects with. */
export interface FailedRequest {
  status: number;
  statusText: string;
  url: string;
  /** The parsed body. */
  result: unknown;
}

export const hasJson = (response: Response) =>
  response.headers.get('content-type')?.includes('application/json') ?? false;

/** The parsed answer of a request. */
export async function jfetch<T = unknown>(
  request: RequestInfo | URL,
  init?: RequestInit,
  options: {
    /** The answer is JSON, whatever it says it is. */
    forceJson?: boolean;
    /** For a server that works long before it answers, in milliseconds. */
    patience?: number;
  } = {},
): Promise<T> {
  const response = await sendRequest(request, init, options.patience);
  const isJson = hasJson(response);
  if (response.ok) {
    if (isJson || options.forceJson) return response.json();
    console.warn('jfetch: Got non-JSON response');
    return (await response.text()) as T;
  }
  if (!isJson) throw response;
  const { status, statusText, url } = response;
  throw { status, statusText, url, result: await response.json() } satisfies FailedRequest;
}

export function authorizedHeaders(token?: string | null, headers = new Headers()): Headers {
  if (token) headers.append('Authorization', `Bearer ${token}`);
  return headers;
}

/** The body by its content type; that of a refused request is thrown. */
export async function handleResponse(response: Response): Promise<unknown> {
  const body = await (hasJson(response) ? response.json() : response.text());
  if (!response.ok) throw body;
  return body;
}

/** Maintenance pages and the portals of hotels come with the status of success. */
export function refuseWebPage<Answer>(answer: Answer): Answer {
  if (typeof answer === 'string' && answer.trimStart().startsWith('<')) {
    throw new Error('A web page came in place of an answer');
  }
  return answer;
}

/** For a change: a refusal rejects with its body, which says why. */
export async function sendChange(address: string, init: RequestInit): Promise<unknown> {
  return refuseWebPage(await handleResponse(await sendRequest(address, init)));
}

/** The response itself; the JSON body of a refused request is thrown. */
export async function handleErrors(response: Response): Promise<Response> {
  if (!response.ok) throw await response.json();
  return response;
}

/** The JSON body with every key in lower camel case. */
export async function camelize(response: Response): Promise<unknown> {
  return camelizeKeys(await response.json());
}

function camelizeKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(camelizeKeys);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, part]) => [camelizeKey(key), camelizeKeys(part)]),
  );
}

function camelizeKey(key: string) {
  if (/^-?\d+(\.\d+)?$/.test(key)) return key;
  const joined = key.replace(/[-_\s]+(.)?/g, (_, next: string | undefined) =>
    (next ?? '').toUpperCase(),
  );
  return joined.charAt(0).toLowerCase() + joined.slice(1);
}

export const isUrl = (text: string) => /^https?:/.test(text);

/** One line for the log about whatever a request failed with. */
export function describeFailure(failure: unknown): string {
  if (failure instanceof Error) {
    const { code, message } = (failure.cause ?? {}) as { code?: string; message?: string };
    const reason = code ?? message;
    return reason ? `${failure.message} (${reason})` : failure.message;
  }
  const { status, statusText, url } = (failure ?? {}) as Partial<FailedRequest>;
  if (status === undefined) {
    // The body of a refused request.
    return typeof failure === 'object' ? JSON.stringify(failure) : String(failure);
  }
  // A response that has come from another process has no text.
  return `${status}${statusText ? ` ${statusText}` : ''} from ${url?.split(/[?#]/)[0]}`;
}

/** For a request that the studio does without. Of a host that is not set the log has spoken already. */
export function warnOfFailure(what: string, failure: unknown) {
  if (!(failure instanceof HostNotSetError)) console.warn(`${what}: ${describeFailure(failure)}`);
}
