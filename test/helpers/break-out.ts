import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { RunningStudio } from './studio';

/** What the attempts give when all fail. A request that reaches the port makes the scene "Smuggled". */
export const keptIn = { styles: 'failed', stylesByPort: 'failed', file: 'failed' };

/**
 * An expression with which an outside page tries our page server, a file and the control API's
 * port. It uses elements: `fetch` would be kept from any foreign answer, also a good one.
 */
export async function breakOutScript(studio: RunningStudio, apiPort: number) {
  const styles = new URL(
    String(await studio.evaluate('main', `document.querySelector('link[rel=stylesheet]').href`)),
  );
  const commands = studio.processes.map(({ command }) => command).join();
  const [, port] = /MAP studio\.localhost [\d.]+:(\d+)/.exec(commands)!;
  const file = pathToFileURL(join(import.meta.dirname, '../../docs/night-theme.png'));
  const request = JSON.stringify({
    ...{ jsonrpc: '2.0', id: 1, method: 'createScene' },
    params: { resource: 'ScenesService', args: ['Smuggled'] },
  });
  return `(async () => {
    const load = (tag, fields) => new Promise(done => document.head.append(Object.assign(
      document.createElement(tag), fields, { onload: () => done('loaded'), onerror: () => done('failed') },
    )));
    const post = { method: 'POST', mode: 'no-cors', body: '\\n${request}\\n' };
    await fetch('http://127.0.0.1:${apiPort}/', post).catch(() => {});
    location.href = '${file}';
    return {
      styles: await load('link', { rel: 'stylesheet', href: '${styles}' }),
      stylesByPort: await load('link', { rel: 'stylesheet', href: 'http://${styles.host}:${port}${styles.pathname}' }),
      file: await load('img', { src: '${file}' }),
    };
  })()`;
}
