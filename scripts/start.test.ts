import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { ownCheckout } from 'test/helpers/studio';
import { beforeAll, expect, test, vi } from 'vitest';

/** In place of the studio: it says what it is told, and doesn't stay for long when that is nothing. */
const program = `
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => process.exit(console.log(signal)));
}
setTimeout(process.exit, 5000);
console.log('open');`;

const checkout = makeFolder();

beforeAll(() => {
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(checkout, path)), { recursive: true });
    writeFileSync(join(checkout, path), text);
  };
  write('dist/main/main.js', program);
  write('scripts/setup.mjs', 'export const setUp = () => {};');
  write('scripts/build.mjs', 'export const build = () => {};');
  for (const path of ['package.json', 'scripts/start.mjs', 'scripts/end-signals.mjs']) {
    cpSync(join(ownCheckout, path), join(checkout, path));
  }
});

/** Gives all that it writes, once nothing of it is left. */
async function startAndEnd(command: string, args: string[], signal: NodeJS.Signals) {
  const starter = spawn(command, args, { cwd: checkout, stdio: ['ignore', 'pipe', 'inherit'] });
  let output = '';
  starter.stdout.setEncoding('utf8').on('data', text => {
    output += text;
    if (text.includes('open')) starter.kill(signal);
  });
  await once(starter, 'close');
  return output;
}

test.each<[sent: NodeJS.Signals, heard: string]>([
  ['SIGINT', 'SIGINT'],
  ['SIGTERM', 'SIGTERM'],
  // npm ends at once, and passes nothing on.
  ['SIGHUP', 'SIGHUP'],
  ['SIGKILL', 'SIGHUP'],
])('a studio whose npm gets %s is told to end', async (sent, heard) => {
  expect(await startAndEnd('npm', ['--silent', 'start'], sent)).toBe(`open\n${heard}\n`);
});

test('whoever has started the studio without npm may leave', async () => {
  vi.stubEnv('npm_lifecycle_event', undefined);
  const command = 'node scripts/start.mjs & wait';
  expect(await startAndEnd('sh', ['-c', command], 'SIGKILL')).toBe('open\n');
  vi.unstubAllEnvs();
});
