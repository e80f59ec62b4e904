import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import send from 'send';
import { WebSocketServer } from 'ws';
import { localFileRoute } from './client/files';
import { sendLocalFile } from './local-files';
import type { PageChannel } from './page-channel';
import type { WindowOptions } from './types';

/** A stable name: what pages store in the browser stays theirs over runs, whatever the port is. */
const host = 'studio.localhost';
/**
 * Blocked pages sleep in requests to this one. The browser opens few connections to one host, and
 * videos hold theirs for as long as they like.
 */
const callHost = `calls.${host}`;
const cookieName = 'run';

type WindowLook = Pick<WindowOptions, 'title' | 'backgroundColor'>;

interface PageServerOptions {
  pagesFolder: string;
  startRecord(url: URL): unknown;
  /** The window that shows the page with this address. */
  windowAt(address: string): { channel: PageChannel; options: WindowLook } | undefined;
  channels(): Iterable<PageChannel>;
  log(level: 'warn' | 'error', message: string): void;
}

/**
 * Serves our pages and their messages, to our own browser alone: other programs and users of the
 * machine don't know the run's secret, and pages from elsewhere can't use it.
 */
export class PageServer {
  readonly origin = `http://${host}`;
  /**
   * The browser starts with it, before it can know the secret. The answer waits for the first
   * window and leads to that one's page, so that no time is lost with another.
   */
  readonly firstPage = `http://${host}/first`;
  leadFirstPage!: (address: string) => void;
  private readonly firstAddress = new Promise<string>(resolve => {
    this.leadFirstPage = resolve;
  });
  private readonly secret = randomBytes(32).toString('hex');
  private readonly server: Server;
  private readonly sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false });

  constructor(private readonly options: PageServerOptions) {
    this.server = createServer({ keepAliveTimeout: 0 }, (request, response) => {
      this.answer(request, response).catch(error => {
        options.log('error', `Request for ${request.url} failed: ${error}`);
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
    this.server.on('upgrade', (request, socket, head) => {
      // Anybody can ask, and be gone before the answer.
      socket.on('error', () => {});
      const channel = this.channelWith(request.url!.slice(1));
      if (!this.isOurs(request) || !channel) {
        socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
        return;
      }
      this.sockets.handleUpgrade(request, socket, head, webSocket => channel.connect(webSocket));
    });
  }

  /** Resolves with the rules that lead the browser here. */
  async listen(): Promise<string> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(0, '127.0.0.1', resolve);
    });
    const { port } = this.server.address() as AddressInfo;
    return `MAP ${host} 127.0.0.1:${port},MAP ${callHost} 127.0.0.1:${port}`;
  }

  /** For the browser's pipe: the secret must not stand in a command line. */
  get cookies() {
    return [host, callHost].map(name => ({
      name: cookieName,
      value: this.secret,
      url: `http://${name}`,
      httpOnly: true,
      sameSite: 'Strict' as const,
    }));
  }

  close() {
    this.server.close();
    this.server.closeAllConnections();
    for (const socket of this.sockets.clients) socket.terminate();
  }

  /**
   * The secret keeps out other programs. The host name keeps out pages whose own name was made to
   * lead here, the origin and the site keep out whatever else our browser shows.
   */
  private isOurs(request: IncomingMessage): boolean {
    const { headers } = request;
    if (headers.host !== host && headers.host !== callHost) return false;
    if (!this.knowsSecret(headers.cookie)) return false;
    if (headers.origin !== undefined && headers.origin !== this.origin) return false;
    if (headers.upgrade) return headers.origin === this.origin;
    if (headers.host === callHost) return headers.origin === this.origin;
    return ['same-origin', 'none'].includes(String(headers['sec-fetch-site']));
  }

  private knowsSecret(cookies = ''): boolean {
    const expected = Buffer.from(`${cookieName}=${this.secret}`);
    return cookies.split('; ').some(cookie => {
      const given = Buffer.from(cookie);
      return given.length === expected.length && timingSafeEqual(given, expected);
    });
  }

  private channelWith(key: string): PageChannel | undefined {
    for (const channel of this.options.channels()) if (channel.belongsTo(key)) return channel;
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    if (request.headers.host === host && request.url === '/first') {
      response.writeHead(303, { location: await this.firstAddress, 'cache-control': 'no-store' });
      response.end();
      return;
    }
    if (!this.isOurs(request)) return end(response, 403);
    if (request.headers.host === callHost) return this.answerCall(request, response);
    if (request.method !== 'GET' && request.method !== 'HEAD') return end(response, 405);

    const url = new URL(request.url!, this.origin);
    if (url.pathname === '/' || url.pathname === '/index.html') return this.sendPage(url, response);

    if (url.pathname.startsWith(localFileRoute)) {
      return sendLocalFile(url.pathname.slice(localFileRoute.length), request, response);
    }

    const isBundle = url.pathname.startsWith('/bundles/');
    send(request, url.pathname, {
      root: this.options.pagesFolder,
      index: false,
      // The names of bundles change with their content.
      immutable: isBundle,
      maxAge: isBundle ? '1y' : 0,
    })
      .on('error', error => end(response, error.status))
      .on('directory', () => end(response, 404))
      .pipe(response);
  }

  private async answerCall(request: IncomingMessage, response: ServerResponse) {
    const [, key, id] = request.url!.split('/');
    const channel = this.channelWith(key);
    if (!channel) return end(response, 404);
    const reply =
      request.method === 'POST'
        ? await channel.receiveAll((await text(request)).split('\n'))
        : await channel.replyTo(Number(id));
    response.writeHead(200, {
      'content-type': 'text/plain; charset=utf-8',
      'content-length': Buffer.byteLength(reply),
      'cache-control': 'no-store',
      'access-control-allow-origin': this.origin,
      'access-control-allow-credentials': 'true',
    });
    response.end(reply);
  }

  private async sendPage(url: URL, response: ServerResponse) {
    const window = this.options.windowAt(url.href);
    if (!window) return end(response, 404);
    const html = await readFile(join(this.options.pagesFolder, 'index.html'), 'utf8');
    const start = JSON.stringify({
      key: window.channel.startPage(),
      callAddress: `http://${callHost}`,
      record: this.options.startRecord(url),
    });
    const element = `<script type="application/json" id="page-start">${start.replaceAll('<', '\\u003c')}</script>`;
    response.writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': contentPolicy(html, this.origin),
    });
    const { title, backgroundColor } = window.options;
    response.end(
      html
        .replace('<head>', head => head + element)
        .replace(/(?<=<title>).*?(?=<\/title>)/, shipped => (title ? escapeText(title) : shipped))
        .replace(/(?<=background:\s*)#\w{6}/, shipped => backgroundColor ?? shipped),
    );
  }
}

/** Scripts come from our bundles alone; those written into the start page are known by digest. */
function contentPolicy(html: string, origin: string): string {
  const inline = [
    ...html.matchAll(/<script>(.*?)<\/script>/gs),
    ...html.matchAll(/ onerror="(.*?)"/gs),
  ].map(([, code]) => `'sha256-${createHash('sha256').update(code).digest('base64')}'`);
  const scripts = [`${origin}/bundles/`, ...inline, ...(inline.length ? ["'unsafe-hashes'"] : [])];
  return `script-src ${scripts.join(' ')}; object-src 'none'; base-uri 'none'; frame-ancestors 'none'`;
}

function escapeText(text: string) {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}

function end(response: ServerResponse, status: number) {
  response.writeHead(status);
  response.end();
}
