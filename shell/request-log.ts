import type { BrowserPage } from 'util/browser-pipe';

/** Writes every request of a page into the log. Returns what ends it. */
export function logRequests(page: BrowserPage, log: (line: string) => void): () => void {
  const requests = new Map<string, string>();
  const releases = [
    page.on('Network.requestWillBeSent', ({ requestId, request: { method, url } }) => {
      if (!/^https?:/.test(url)) return;
      requests.set(requestId, `${method} ${url}`);
      log(`HTTP REQUEST ${method} ${url}`);
    }),
    page.on('Network.responseReceived', ({ requestId, response }) => {
      const request = requests.get(requestId);
      if (request) log(`HTTP REQUEST COMPLETED ${request} ${response.status}`);
    }),
    page.on('Network.loadingFailed', ({ requestId }) => {
      const request = requests.get(requestId);
      if (request) log(`HTTP REQUEST FAILED ${request}`);
      requests.delete(requestId);
    }),
    page.on('Network.loadingFinished', ({ requestId }) => requests.delete(requestId)),
  ];
  page.send('Network.enable').catch(() => {});
  return () => {
    for (const release of releases) release();
  };
}
