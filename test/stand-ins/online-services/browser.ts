import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { readLinks } from './pages';
import { listen } from './server';

/** Where a login begins: the studio sends on to the maker's page from there. */
const entrance = /^http:\/\/127\.0\.0\.1:\d+\/[\da-f-]{36}$/;

/** The system's browser, and the person who sits before it. */
export class Browser {
  /** Every address that it was told to open. It loads only the maker's, and entrances to them. */
  readonly opened: string[] = [];
  /** Is clicked as soon as an opened page offers it. With null, pages wait for `click`. */
  answer: string | null = 'Allow';
  /** Of the page that it shows. */
  address = '';
  private links: Record<string, string> = {};

  constructor(private makerOrigin: string) {}

  /** Gives the address at which it comes to rest. */
  async open(address: string): Promise<string> {
    this.opened.push(address);
    if (!address.startsWith(`${this.makerOrigin}/`) && !entrance.test(address)) return address;
    await this.load(address);
    return this.answer && this.links[this.answer] ? this.click(this.answer) : this.address;
  }

  /** Waits for a page that has this link. Gives the address to which it leads in the end. */
  async click(label: string): Promise<string> {
    for (let waited = 0; !this.links[label]; waited += 20) {
      if (waited > 20_000) throw new Error(`The browser shows no link "${label}"`);
      await sleep(20);
    }
    await this.load(new URL(this.links[label], this.address).href);
    return this.address;
  }

  private async load(address: string): Promise<void> {
    this.links = {};
    const headers = { 'sec-fetch-dest': 'document' };
    const response = await fetch(address, { headers, redirect: 'manual' });
    const html = await response.text();
    const location = response.headers.get('location');
    if (location) return this.load(new URL(location, address).href);
    this.address = address;
    this.links = readLinks(html);
  }
}

/** Makes an `xdg-open` that hands its argument to this browser. `PATH` has it in front. */
export async function installOpener(browser: Browser) {
  const server = await listen(
    createServer(async (request, response) => {
      const address = Buffer.concat(await request.toArray()).toString();
      response.end();
      // A page that doesn't load is nothing that the opener's caller hears of.
      await browser.open(address).catch(() => {});
    }),
  );
  const folder = await mkdtemp(join(tmpdir(), 'opener-'));
  const script = `fetch("http://${server.host}", { method: "POST", body: process.argv[1] })`;
  const program = `#!/bin/sh\nexec "${process.execPath}" -e '${script}' -- "$1"\n`;
  await writeFile(join(folder, 'xdg-open'), program, { mode: 0o755 });
  return {
    PATH: folder + delimiter + process.env.PATH,
    async stop() {
      await server.stop();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
