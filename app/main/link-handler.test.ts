import { spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { registerLinkHandler } from './link-handler';

test('a link starts the studio as it was started before, also where no desktop runs', async () => {
  const home = makeFolder();
  const [program, opened] = [join(home, "ann's studio"), join(home, 'opened')];
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$TARVO_HOSTS" "$@" > ${opened}\n`);
  // Other users see what a program is started with, so secrets are no arguments.
  const [env, told] = [join(home, 'env'), join(home, 'told')];
  writeFileSync(told, '');
  writeFileSync(env, `#!/bin/sh\nprintf '%s\\n' "$@" >> ${told}\nexec /usr/bin/env "$@"\n`);
  for (const file of [program, env]) chmodSync(file, 0o755);
  mkdirSync(join(home, 'config'));
  const environment = {
    PATH: `${home}:${process.env.PATH}`,
    HOME: home,
    DISPLAY: ':77',
    BROWSER: 'false',
    XDG_DATA_HOME: join(home, 'data'),
    XDG_CONFIG_HOME: join(home, 'config'),
  };
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());

  const TARVO_HOSTS = `{"io": "it's $HOME"}`;
  const report = vi.fn();
  const handler = { command: [program, 'main.js'], folder: home };
  registerLinkHandler({ ...handler, environment: { TARVO_HOSTS, TARVO_APPS: undefined } }, report);
  const link = 'tarvo://settings/General?a=b%20c';
  await eventually(() => {
    spawnSync('xdg-open', [link], { env: environment });
    expect(readFileSync(opened, 'utf8')).toBe(`${TARVO_HOSTS}\nmain.js\n${link}\n`);
  });
  expect(readFileSync(told, 'utf8')).not.toContain('"io"');
  expect(report).not.toHaveBeenCalled();
});
