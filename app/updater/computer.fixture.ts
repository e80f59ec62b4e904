import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { format } from 'node:util';
import { makeFolder } from 'test/helpers/folder';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { onTestFinished, vi } from 'vitest';
import { limits, type UpdateContext } from './context';
// The updaters load these when they need them, which here would count as a test's time.
import './bootstrap';
import './bundle-download';
import './mac/Updater';

export function writeFiles(folder: string, contents: Record<string, string>) {
  for (const [path, content] of Object.entries(contents)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    // The mode makes the scripts of `playProgram` executable; it counts only when the file is
    // created.
    writeFileSync(join(folder, path), content, { mode: 0o755 });
  }
}

/** A release of version 1.2.0 that trusts the stand-in. Its time limits suit a busy machine. */
export async function playComputer(system: Partial<UpdateContext> = {}) {
  const online = await startOnlineServices();
  const root = makeFolder();
  // The app lies two levels below `root`, so the marker that `isLocalOnly` looks for at `../../`
  // is in the executable's folder.
  const folders = {
    app: join(root, 'resources/app'),
    userData: makeFolder(),
    executable: root,
    temp: makeFolder(),
  };
  const programs = makeFolder();
  const lines: string[] = [];
  // Only records the call, so code after an `exit` keeps running here.
  const exit = vi.fn();
  const context: UpdateContext = {
    platform: 'linux',
    arch: 'x64',
    release: '23.1.0',
    version: '1.2.0',
    argv: ['studio', 'a & b'],
    folders,
    log: { info: (...values) => void lines.push(format(...values)), write: () => {} },
    exit,
    ...system,
  };
  const setHosts = (settings?: object) =>
    vi.stubEnv('TARVO_HOSTS', online.updates.trustedIn(online.environment.TARVO_HOSTS, settings));
  setHosts();
  vi.stubEnv('BUILD_MODE', 'production');
  // The folder comes first, so a played program hides a real one of the same name.
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  const realLimits = { ...limits };
  // Changed in place, because the updaters hold this same object. `file` keeps its usual value
  // unless a test sets it.
  Object.assign(limits, { check: 20_000, silence: 60_000, retryPause: 1, unseenDownload: 60_000 });
  onTestFinished(async () => {
    Object.assign(limits, realLimits);
    vi.unstubAllEnvs();
    await online.stop();
  });
  return {
    online,
    context,
    folders,
    exit,
    setHosts,
    log: () => lines.join('\n'),
    /** Puts a shell script on the search path. */
    playProgram: (name: string, script: string) =>
      writeFiles(programs, { [name]: `#!/bin/sh\n${script}\n` }),
  };
}

export type Computer = Awaited<ReturnType<typeof playComputer>>;
