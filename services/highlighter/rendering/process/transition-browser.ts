import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { BrowserPipe } from 'util/browser-pipe';
import type { Drawing, PageSetup } from '../page/main';
import type { RenderingOrder } from '../plan';
import { findShader } from '../shaders';
import { transitionParams } from '../transitions';

/** The browser puts a socket in its temporary folder, and the path of a socket can't be long. */
const longestTemporaryFolder = 55;

/** A request of the page: it brings the last result, and waits for the next two frames. */
interface Visit {
  result: Buffer[];
  response: ServerResponse;
}

/** A headless browser whose page draws transitions with WebGL. It has the priority of this process. */
export class TransitionBrowser {
  /** Rejects as soon as no more can be drawn, unless `close` came first. It is never fulfilled. */
  readonly failure: Promise<never>;

  private readonly pipe: BrowserPipe;
  private readonly secret = `/${randomUUID()}/`;
  private readonly visits = new EventEmitter();
  private visit = this.nextVisit();
  private isClosed = false;

  constructor({ clips, options: { width, height }, workFolder }: RenderingOrder) {
    const types = new Set(clips.filter(clip => clip.overlap > 0).map(clip => clip.transition));
    const transitions = [...types].map(type => ({
      shader: findShader(type),
      params: transitionParams[type],
    }));
    this.pipe = new BrowserPipe({
      profileFolder: join(workFolder, 'browser'),
      flags: ['--headless=new', '--enable-unsafe-swiftshader', '--no-proxy-server', 'about:blank'],
      environment: {
        ...process.env,
        ...(workFolder.length <= longestTemporaryFolder && { TMPDIR: workFolder }),
      },
    });
    this.failure = new Promise((_, reject) => {
      const fail = (reason: unknown) => {
        if (!this.isClosed) reject(new Error(`Transitions can't be drawn: ${reason}`));
      };
      this.runPage({ width, height, transitions }, fail).then(fail, fail);
    });
  }

  /** One at a time. After a failure it never settles. */
  async draw(type: string, from: Uint8Array, to: Uint8Array, progress: number, into: Uint8Array) {
    const { response } = await this.visit;
    this.visit = this.nextVisit();
    const drawing = JSON.stringify({ type, progress } satisfies Drawing);
    response.writeHead(200, { drawing, 'content-length': from.length + to.length }).write(from);
    response.end(to);

    let filled = 0;
    for (const piece of (await this.visit).result) {
      into.set(piece, filled);
      filled += piece.length;
    }
    if (filled !== into.length) throw new Error(`A transition's frame has ${filled} bytes`);
    return into;
  }

  /** Frees its memory for the rest of the reel. */
  close() {
    this.isClosed = true;
    this.pipe.close();
  }

  private async nextVisit(): Promise<Visit> {
    const [visit] = await once(this.visits, 'visit');
    return visit;
  }

  /** Settles only when something has gone wrong. */
  private async runPage(setup: PageSetup, fail: (reason: unknown) => void) {
    const server = createServer((request, response) => this.answer(request, response).catch(fail));
    // The page waits for its next frames as long as a clip takes, and a busy machine may hold it up.
    Object.assign(server, { requestTimeout: 0, headersTimeout: 0, keepAliveTimeout: 0 });
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}${this.secret}`;

    const { targetId } = await this.pipe.send('Target.createTarget', { url: 'about:blank' });
    const page = await this.pipe.attach(targetId);
    page.on('Inspector.targetCrashed', () => fail('The page crashed'));
    await page.send('Inspector.enable');
    await page.send('Page.navigate', { url });
    await page.evaluate(
      `import('${url}page.js').then(page => page.drawForever(${JSON.stringify(setup)}))`,
    );
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    switch (request.url) {
      case this.secret:
        return response.setHeader('content-type', 'text/html').end('<!doctype html>');
      case `${this.secret}page.js`: {
        const script = await readFile(join(process.argv[1], '../page/main.js'));
        return response.setHeader('content-type', 'text/javascript').end(script);
      }
      case `${this.secret}next`:
        return this.visits.emit('visit', { result: await request.toArray(), response });
      default:
        return response.writeHead(404).end();
    }
  }
}
