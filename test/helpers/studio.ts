import { type ChildProcess, spawn } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core';
import { noHosts } from 'test/stand-ins/online-services';
import type { Area } from 'util/rect';
import { storedTextPath } from 'util/stored-texts';
import { sleep } from 'util/time';

export const ownCheckout = fileURLToPath(new URL('../..', import.meta.url));

export interface StudioOptions {
  /** Holds the data of an earlier run; left out, the run has a new folder of its own. */
  folder?: string;
  args?: string[];
  /** With the `DISPLAY` of a private display; without one the studio has no windows to show. */
  environment?: NodeJS.ProcessEnv;
  /** The address of a private session bus. Without one the studio has none. */
  sessionBus?: string;
  /** The system's language as the studio sees it, whichever the machine has. */
  locale?: string;
  /** Started by `npm start`'s script, as users do. Its pages have `servicesManager` in place of `sm`. */
  isRelease?: boolean;
  /** Left out, it is the one that holds the tests. */
  checkout?: string;
  /** The Node that runs it. Left out, it is that of the tests. */
  node?: string;
  /** Of the control API. Left out, the system picks one: a run never answers in the place of another. */
  apiPort?: number;
  /** The studio decides by itself about the first steps. Else the user has been through them. */
  isNewUser?: boolean;
}

/** The whole program, started as a user starts it, with its data in a folder of its own. */
export class RunningStudio {
  readonly folder: string;
  readonly process: ChildProcess;
  /** What it wrote to its terminal. */
  output = '';
  /** Settled with the exit code, null after a signal. */
  readonly ended: Promise<number | null>;
  private browser: Browser | null = null;

  constructor(options: StudioOptions = {}) {
    const { folder, args = [], environment = withoutDisplay(), locale = 'C.UTF-8' } = options;
    const { checkout = ownCheckout, node = process.execPath } = options;
    this.folder = folder ?? mkdtempSync(join(tmpdir(), 'tarvo-run-'));
    if (!options.isNewUser) markOnboarded(this.userData);
    const [script, ...switches] = options.isRelease
      ? ['scripts/start.mjs', '--inspect-pages']
      : ['dist/main/main.js'];
    this.process = spawn(node, [join(checkout, script), ...switches, ...args], {
      env: {
        ...noHosts,
        ...environment,
        LC_ALL: locale,
        LANGUAGE: '',
        // Also under the scripts, it never reaches the key ring of whoever runs it.
        DBUS_SESSION_BUS_ADDRESS: options.sessionBus ?? 'disabled:',
        BUILD_MODE: options.isRelease ? undefined : 'test',
        TARVO_CACHE_DIR: this.folder,
        TARVO_API_PORT: String(options.apiPort ?? 0),
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [this.process.stdout!, this.process.stderr!]) {
      stream.setEncoding('utf8').on('data', text => {
        this.output += text;
      });
    }
    this.ended = new Promise(resolve => this.process.once('exit', resolve));
  }

  get userData() {
    return join(this.folder, 'tarvo-client');
  }

  get log() {
    const file = join(this.userData, 'app.log');
    return existsSync(file) ? readFileSync(file, 'utf8') : '';
  }

  /** The page of the window with that id, once it is there. */
  async page(windowId: string): Promise<Page> {
    let pages: Page[] = [];
    const find = async () => {
      // Each run has its own, also one that follows a restart; the one before may still be ending.
      if (!this.browser?.isConnected()) this.browser = await this.connect();
      pages = this.browser.contexts().flatMap(context => context.pages());
      return pages.find(page => new URL(page.url()).searchParams.get('windowId') === windowId);
    };
    return waitFor(`the page of ${windowId}`, find).catch(error => {
      const addresses = pages.map(page => page.url());
      throw new Error(`${error.message}, beside ${addresses}. The log: ${this.log.slice(-2000)}`);
    });
  }

  /** Runs code in a page, or that of a window, where `eval` and all that needs it are switched off. */
  async evaluate<T = unknown>(where: string | Page, expression: string): Promise<T> {
    const { result, exceptionDetails } = await this.withSession(where, session =>
      session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }),
    );
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
    return result.value;
  }

  /** A PNG of what a page shows, or of a part of it. */
  async screenshot(windowId: string, clip?: Area & { scale: number }): Promise<Buffer> {
    const { data } = await this.withSession(windowId, session =>
      session.send('Page.captureScreenshot', { clip }),
    );
    return Buffer.from(data, 'base64');
  }

  private async withSession<T>(where: string | Page, use: (session: CDPSession) => Promise<T>) {
    const page = typeof where === 'string' ? await this.page(where) : where;
    const session = await page.context().newCDPSession(page);
    try {
      return await use(session);
    } finally {
      // What was asked for can have ended the page.
      await session.detach().catch(() => {});
    }
  }

  /** Of the whole program, the main process first. */
  get processes(): RunningProcess[] {
    return this.process.pid ? processTree(this.process.pid) : [];
  }

  /** To each process of the program. Gives them all, also those that have just followed another. */
  signalAll(signal: NodeJS.Signals): RunningProcess[] {
    const { processes } = this;
    for (const { pid } of processes) {
      try {
        process.kill(pid, signal);
      } catch {
        // It has ended by itself.
      }
    }
    return processes;
  }

  /** Ends it in order, as closing the main window does. */
  async close() {
    if (this.process.exitCode === null && this.process.signalCode === null) {
      this.process.kill('SIGTERM');
    }
    await this.ended;
  }

  async closeAndRemoveData() {
    await this.close();
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }

  private async connect(): Promise<Browser> {
    const file = join(this.userData, 'browser/DevToolsActivePort');
    return waitFor('the browser', async () => {
      // The file can be that of the run before.
      const port = existsSync(file) && readFileSync(file, 'utf8').split('\n')[0];
      if (!port) return null;
      const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null);
      // The studio answers its pages' questions. Without a listener Playwright would, and agrees to their end.
      for (const context of browser?.contexts() ?? []) context.on('dialog', () => {});
      return browser;
    });
  }
}

function markOnboarded(userData: string) {
  const storage = join(userData, 'storage');
  mkdirSync(storage, { recursive: true, mode: 0o700 });
  writeFileSync(storedTextPath(storage, 'UserHasBeenOnboarded'), 'true');
}

export interface RunningProcess {
  pid: number;
  command: string;
}

function processTree(root: number): RunningProcess[] {
  const children = new Map<number, number[]>();
  for (const name of readdirSync('/proc')) {
    const parent = /^\d+$/.test(name) && parentOf(Number(name));
    if (parent) children.set(parent, [...(children.get(parent) ?? []), Number(name)]);
  }
  const list = (pid: number): number[] => [pid, ...(children.get(pid) ?? []).flatMap(list)];
  return list(root).map(pid => ({
    pid,
    command: readProcess(pid, 'cmdline').replaceAll('\0', ' '),
  }));
}

/** Null for one that has ended, also when nobody has taken note of it yet. */
function parentOf(pid: number): number | null {
  const [, state, parent] = /\) (\S) (\d+)/.exec(readProcess(pid, 'stat')) ?? [];
  return state && state !== 'Z' ? Number(parent) : null;
}

function readProcess(pid: number, file: string) {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return '';
  }
}

export const isRunning = ({ pid }: Pick<RunningProcess, 'pid'>) => parentOf(pid) !== null;

export function withoutDisplay() {
  const { DISPLAY: _, ...environment } = process.env;
  return environment;
}

export async function waitFor<T>(
  what: string,
  find: () => T | undefined | false | null | Promise<T | undefined | false | null>,
  milliseconds = 50_000,
): Promise<T> {
  const end = Date.now() + milliseconds;
  for (;;) {
    const found = await find();
    if (found) return found;
    if (Date.now() > end) throw new Error(`Waited ${milliseconds} ms for ${what}`);
    await sleep(25);
  }
}
