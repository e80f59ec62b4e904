import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { BrowserPipe } from 'util/browser-pipe';
import { clamp } from 'util/clamp';
import type { Drawing, PageSetup } from '../page/draw-forever';
import type { RenderingOrder } from '../plan';
import { findShader } from '../shaders';
import { transitionParams } from '../transitions';

/** The browser puts a socket in its temporary folder, and the path of a socket can't be long. */
const longestTemporaryFolder = 55;

/** One frame keeps a thread of the page busy for long, while the encoder has nothing to do. */
export const framesAtOnce = clamp(Math.floor(availableParallelism() / 2), 1, 4);

/** A headless browser whose page draws transitions with WebGL. It has the priority of this process. */
export class TransitionBrowser {
  /** Rejects as soon as no more can be drawn, unless `close` came first. It is never fulfilled. */
  readonly failure: Promise<never>;

  private readonly pipe: BrowserPipe;
  private readonly secret = `/${randomUUID()}/`;
  /** Each request of the page brings a result, and waits for the next two frames. */
  private readonly idle: ServerResponse[] = [];
  private readonly jobs: ((response: ServerResponse) => void)[] = [];
  /** By the id of their drawing. */
  private readonly results = new EventEmitter();
  private isClosed = false;

  constructor({ clips, options: { width, height }, workFolder }: RenderingOrder) {
    const types = new Set(clips.filter(clip => clip.overlap > 0).map(clip => clip.transition));
    const transitions = [...types].map(type => ({
      shader: findShader(type),
      params: transitionParams[type],
    }));
    this.pipe = new BrowserPipe({
      profileFolder: join(workFolder, 'browser'),
      flags: [
        '--headless=new',
        '--no-startup-window',
        '--enable-unsafe-swiftshader',
        '--no-proxy-server',
      ],
      environment: {
        ...process.env,
        // With it the browser's helpers can't write their commands, by which they are found at the end.
        GLIBC_TUNABLES: undefined,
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

  /** The two frames are copied at once. After a failure it never settles. */
  async draw(type: string, from: Uint8Array, to: Uint8Array, progress: number): Promise<Buffer> {
    const id = randomUUID();
    const drawing = JSON.stringify({ id, type, progress } satisfies Drawing);
    const both = Buffer.concat([from, to]);
    this.jobs.push(response => response.setHeader('drawing', drawing).end(both));
    this.handOut();
    const [frame] = await once(this.results, id);
    return frame;
  }

  /** Frees its memory for the rest of the reel. */
  close() {
    this.isClosed = true;
    this.pipe.close();
  }

  private handOut() {
    while (this.jobs.length > 0 && this.idle.length > 0) this.jobs.shift()!(this.idle.shift()!);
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
      `import('${url}page.js').then(page => page.startThreads(${framesAtOnce}, ${JSON.stringify(setup)}))`,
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
        this.results.emit(`${request.headers.drawn}`, Buffer.concat(await request.toArray()));
        this.idle.push(response);
        return this.handOut();
      default:
        return response.writeHead(404).end();
    }
  }
}
