import { authorizedHeaders, sendChange } from 'util/requests';
import { throttle } from 'util/time';
import { addressOn } from './widgets-data';

export interface WidgetRequest {
  url: string;
  method?: string;
  body?: unknown;
}

/** The parsed answer; that of a refused request is thrown. */
export async function requestWidgetApi(
  { url, method = 'GET', body }: WidgetRequest,
  host: string,
  apiToken: string | undefined,
): Promise<unknown> {
  // Other programs can call the services, and must not have the token sent to themselves.
  if (!url.startsWith(addressOn(host, '/')))
    throw new Error('This is no address of the widget API');
  const headers = authorizedHeaders(apiToken, new Headers({ 'Content-Type': 'application/json' }));
  return sendChange(url, { method, headers, body: JSON.stringify(body) });
}

/** The first goes at once. Those that follow within the wait become one, the last, and share its answer. */
export function throttleRequests(wait: number, send: (url: string) => Promise<unknown>) {
  let waiting: ((answer: Promise<unknown>) => void)[] = [];
  const sendLatest = throttle(wait, (url: string) => {
    const answer = send(url);
    for (const resolve of waiting) resolve(answer);
    waiting = [];
  });
  return (url: string) =>
    new Promise<unknown>(resolve => {
      waiting.push(resolve);
      sendLatest(url);
    });
}
