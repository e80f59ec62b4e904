import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

export const siteColor = '#006633';

const page = `<body style="margin: 0; height: 100vh; background: ${siteColor}">
  <input id="field" style="position: fixed; inset: 0 auto auto 0; width: 100px; height: 40px; box-sizing: border-box"
    oninput="fetch('/typed/' + value)">
  <a id="link" href="/link" style="position: fixed; inset: 0 auto auto 100px; width: 100px; height: 40px"></a>
  <a id="blank" href="/blank" target="_blank"></a>
  <form id="form" action="/form" target="_blank"></form>`;

/**
 * A site of the web. Each path gives a green page with a field in its corner, which tells what is
 * typed into it. "/set" sets a cookie too, "/lead?ADDRESS" leads on, "/password" asks for one,
 * "/download" is a file to keep, "/noisy" floods its console, and "/slow" never answers.
 */
export async function startWebSite() {
  const requests: { path: string; cookie?: string }[] = [];
  const site = { isDown: false, requests, address: '', stop };
  const server = createServer(({ url: path = '', headers: { cookie }, socket }, response) => {
    if (site.isDown) return socket.destroy();
    if (path !== '/favicon.ico') requests.push({ path, cookie });
    if (path === '/slow') return;
    if (path.startsWith('/lead?'))
      return response.writeHead(302, { location: path.slice(6) }).end();
    if (path === '/password')
      response.writeHead(401, { 'www-authenticate': 'Basic', 'content-type': 'text/html' });
    else if (path === '/download') response.setHeader('content-disposition', 'attachment');
    else response.setHeader('content-type', 'text/html');
    if (path === '/set') response.setHeader('set-cookie', 'login=yes; Max-Age=3600');
    response.end(path === '/noisy' ? `<script>for (;;) console.log('again')</script>` : page);
  });
  function stop() {
    server.close();
    server.closeAllConnections();
  }
  await once(server.listen(0, '127.0.0.1'), 'listening');
  site.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return site;
}

export type WebSite = Awaited<ReturnType<typeof startWebSite>>;
