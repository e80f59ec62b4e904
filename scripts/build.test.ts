/*
 * Runs the build script without root's rights in a temporary checkout that holds files it may not
 * replace. Each failed build must name the file and a command, and carrying out that command must
 * let the build get further.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { ownCheckout } from 'test/helpers/studio';
import { withoutRights } from 'test/helpers/without-rights';
import { expect, test } from 'vitest';

test('whoever may not replace what root has built is told the command that changes that', () => {
  const checkout = makeFolder();
  for (const path of ['scripts/build.mjs', 'scripts/require-rights.mjs', 'util']) {
    cpSync(join(ownCheckout, path), join(checkout, path), { recursive: true });
  }
  // An empty bundler exits with 0, so a build succeeds once the rights are there.
  writeFileSync(join(checkout, 'scripts/bundle.mjs'), '');
  const [command, ...args] = [...withoutRights, process.execPath, 'scripts/build.mjs'];
  const build = () => spawnSync(command, args, { cwd: checkout, encoding: 'utf8' });

  for (const folder of ['dist/worker', 'node_modules/.vite-temp']) {
    const path = join(checkout, folder, 'main.js');
    mkdirSync(join(checkout, folder), { recursive: true });
    writeFileSync(path, '', { mode: 0o444 });
    const { status, stderr } = build();
    expect(status).toBe(1);
    expect(stderr).toContain(`You lack the rights to ${path}.`);
    // Runs what follows `sudo` in the message with the test's own rights. The next round needs
    // this, since `dist` is checked before the other folder.
    execFileSync('sh', ['-c', /sudo (.+)/.exec(stderr)![1]]);
  }
  expect(build()).toMatchObject({ status: 0, stderr: '' });
});
