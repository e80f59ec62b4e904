/*
 * Runs the whole chain of update steps on a pretend computer with its own update server, and
 * checks whether the studio starts or the program ends. Small shell scripts stand in for the
 * updater and for system programs; they record their arguments in a file that the tests read. The
 * Windows tests centre on rollout groups, the macOS tests on the feed and the installer, and a
 * last table on when a server is asked at all. A list of pushed states replaces the updater
 * window.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { describe, expect, test, vi } from 'vitest';
import { runUpdateSteps } from '.';
import { type Computer, playComputer, writeFiles } from './computer.fixture';
import { limits } from './context';
import { hashToInt } from './rollout';
import type { UpdateState } from './window/state';

/**
 * `vi.mock` is moved above the imports and its factory needs this list, so the list has to be
 * hoisted as well.
 */
const pushed = vi.hoisted((): UpdateState[] => []);
vi.mock('./open-window', () => ({
  openUpdaterWindow: (_: unknown, { getState }: { getState(): UpdateState }) => ({
    isOpen: Promise.resolve(true),
    pushState: () => pushed.push(getState()),
  }),
}));

/**
 * The first line is the working folder, then comes one line for each argument. The text is written
 * beside the target and renamed, so a reader never meets half a file.
 */
const recorder = (file: string) =>
  `printf '%s\\n' "$PWD" "$@" > '${file}.part' && mv '${file}.part' '${file}'`;
const readLines = (file: string) =>
  eventually(() => readFileSync(file, 'utf8').trimEnd().split('\n'));

/** Exactly one of the two must happen. */
async function outcomeOf({ context, exit }: Computer) {
  const startApp = vi.fn();
  // Some tests run the steps twice on one computer; a call from the first run would make the sum
  // 2.
  exit.mockClear();
  await runUpdateSteps(context, startApp);
  await eventually(() => expect(startApp.mock.calls.length + exit.mock.calls.length).toBe(1));
  return startApp.mock.calls.length ? 'starts' : 'ends';
}

describe('on Windows', () => {
  /** The id "ab" and the seed "c" make the group 31. */
  async function playWindows(fields: object = {}, files: Record<string, string> = {}) {
    const computer = await playComputer({ platform: 'win32' });
    const { online, folders } = computer;
    const record = join(folders.temp, 'arguments');
    const publish = (channel: string) =>
      online.updates.publishVersion(
        channel,
        { version: '1.10.0', seed: 'c', rollout: { default: 100 }, ...fields },
        `#!/bin/sh\n${recorder(record)}\n`,
      );
    publish('latest');
    online.updates.eligibleUsers.add(7);
    computer.setHosts({ rolloutOverrideCode: 'open-sesame' });
    writeFiles(folders.userData, { updateId: 'ab', ...files });
    return { ...computer, record, publish, tempDir: join(folders.temp, 'tarvo-updater') };
  }

  test('the updater of the channel gets each value as one argument', async () => {
    const computer = await playWindows();
    const { online, folders, tempDir, context } = computer;
    context.version = '1.2.0-preview.3';
    vi.stubEnv('TARVO_PREVIEW', 'true');
    computer.publish('preview');
    expect(await outcomeOf(computer)).toBe('ends');
    const details = join(tempDir, 'preview.json');
    // The spaces and the `&` in the value of `--exec` would split it if a shell read the command
    // line.
    expect(await readLines(computer.record)).toEqual([
      tempDir,
      ...['--base-url', online.originOf('maker'), '--version', '1.10.0', '--exec', 'studio a & b'],
      ...['--cwd', process.cwd(), '--app-dir', folders.executable, '--force-temp'],
      ...['--details', details, '-p', String(process.pid)],
    ]);
    expect(JSON.parse(readFileSync(details, 'utf8'))).toMatchObject({ seed: 'c' });
    expect(online.requestsTo(/exe$/)).toMatchObject([{ call: 'GET /preview-updater.exe' }]);
  });

  // The running version is 1.2.0: its own 0 has to win over the default of 100.
  const nobody = { rollout: { '1.2.0': 0, default: 100 } };
  // Group 31 is out at 31 percent and in at 32. An empty `rollout` means 100 percent, but without
  // the object the lookup throws and the studio starts. The override code as the id passes both
  // the 0 percent and the restriction, although user 8 isn't eligible. An empty or absent `userId`
  // counts as eligible. Without a checksum in `files` the updater isn't run.
  test.each<[object, Record<string, string>, string | null]>([
    [{ version: '1.2.0' }, {}, null],
    [{ version: '1.2.0-beta' }, {}, null],
    [{ rollout: { default: 31 } }, {}, null],
    [{ rollout: { default: 32 } }, {}, '1.10.0'],
    [{ rollout: {} }, {}, '1.10.0'],
    [{ rollout: undefined }, {}, null],
    [{ ...nobody, fallbackVersion: '1.3.0' }, {}, '1.3.0'],
    [{ ...nobody, fallbackVersion: '1.2.0' }, {}, null],
    [{ ...nobody, restricted: true }, { updateId: 'open-sesame', userId: '8' }, '1.10.0'],
    [{ restricted: true }, { userId: '7' }, '1.10.0'],
    [{ restricted: true }, { userId: '8' }, null],
    [{ restricted: true }, { userId: '' }, '1.10.0'],
    [{ restricted: true }, {}, '1.10.0'],
    [{ files: {} }, {}, null],
  ])('%j with the files %j installs %s', async (fields, files, version) => {
    const computer = await playWindows(fields, files);
    expect(await outcomeOf(computer)).toBe(version ? 'ends' : 'starts');
    // Entry 0 is the folder, 1 and 2 are the base address, 3 is `--version`, so 4 is its value.
    if (version) expect((await readLines(computer.record))[4]).toBe(version);
    expect(computer.log()).not.toContain('open-sesame');
  });

  test('a computer keeps its id, and a failing server holds nobody back', async () => {
    expect(['abc', ''].map(hashToInt)).toEqual([745_040_531, 7]);
    const computer = await playWindows({ restricted: true });
    const userData = join(computer.folders.temp, 'new');
    // The new folder has no `updateId`, so one is drawn. Its group doesn't matter at 100 percent:
    // only the restriction decides, and it refuses user 8 until the server fails.
    computer.folders.userData = userData;
    writeFiles(userData, { userId: '8' });
    expect(await outcomeOf(computer)).toBe('starts');
    const updateId = readFileSync(join(userData, 'updateId'), 'utf8');
    expect(updateId).toMatch(/^[0-9a-f]{16}$/);
    computer.online.fail(/eligible/, 500);
    expect(await outcomeOf(computer)).toBe('ends');
    expect(readFileSync(join(userData, 'updateId'), 'utf8')).toBe(updateId);
    await readLines(computer.record);
  });

  // Each row spoils one step between the first request and the start of the updater. The script
  // with `#!/nowhere` downloads well but can't start, as its interpreter doesn't exist.
  test.each<[string, (computer: Computer) => unknown]>([
    ['information - 404', ({ online }) => online.fail('GET /latest.json', 404)],
    ['The signature is wrong', ({ online }) => online.updates.tamperWith('latest.json')],
    ['Checksum verification', ({ online }) => online.updates.tamperWith('latest-updater.exe')],
    ['Failed to fetch updater: status 503', ({ online }) => online.fail(/exe$/, 503)],
    [
      'ENOENT',
      ({ online }) =>
        online.updates.publishVersion('latest', { version: '2.0.0', rollout: {} }, '#!/nowhere\n'),
    ],
    [
      'No answer came in time',
      ({ online }) => {
        // Short, so that the test doesn't sit out the usual limit for a silent server.
        limits.check = 200;
        online.fail(/./, 'nothing');
      },
    ],
  ])('after "%s" the studio starts', async (reason, spoil) => {
    const computer = await playWindows();
    spoil(computer);
    expect(await outcomeOf(computer)).toBe('starts');
    expect(computer.log()).toContain(reason);
    expect(existsSync(computer.record)).toBe(false);
  });

  test.each([true, false])('a process of that name which holds the file: %s', async isHeld => {
    const computer = await playWindows();
    computer.playProgram('tasklist', `echo '"System","4"'; echo '"latest-updater.exe","99","x"'`);
    // As a file that is in use, a folder can't be deleted.
    if (isHeld) mkdirSync(join(computer.tempDir, 'latest-updater.exe'), { recursive: true });
    else writeFiles(computer.tempDir, { 'latest-updater.exe': 'left behind' });
    // Both cases end the program, but a held file means that an updater is at work, so no second
    // one is downloaded. A file that can be deleted is a leftover and is fetched anew.
    expect(await outcomeOf(computer)).toBe('ends');
    expect(computer.log()).toContain('Detected running updater process latest-updater.exe 99');
    expect(computer.online.requestsTo(/exe$/)).toHaveLength(isHeld ? 0 : 1);
    if (!isHeld) await readLines(computer.record);
  });
});

describe('on macOS', () => {
  async function playMac(version: string, fields?: object) {
    const computer = await playComputer({ platform: 'darwin', arch: 'arm64', release: '19.0.0' });
    const record = join(computer.folders.temp, 'arguments');
    computer.playProgram('open', recorder(record));
    computer.online.updates.publishFeed('desktop-arm64-latest', version, 'the installer', fields);
    // The tests share this list, so the pushes of the one before have to go.
    pushed.length = 0;
    return { ...computer, record };
  }

  test('a newer release is downloaded and handed to the installer', async () => {
    const computer = await playMac('1.10.0');
    expect(await outcomeOf(computer)).toBe('ends');
    const [, installer] = await readLines(computer.record);
    expect(readFileSync(installer, 'utf8')).toBe('the installer');
    expect([pushed[0], pushed.at(-1)]).toEqual([
      { version: '1.10.0', percent: 0 },
      { version: '1.10.0', percent: 100, installing: true },
    ]);

    // The next start, now as the new version, finds nothing newer and removes the installer left
    // on disk.
    computer.context.version = '1.10.0';
    expect(await outcomeOf(computer)).toBe('starts');
    expect(existsSync(installer)).toBe(false);
  });

  // The same version, an older one, a file name that leads out of the folder, and a feed that no
  // longer fits its signature: none gets as far as showing progress.
  test.each([
    { version: '1.2.0' },
    { version: '1.1.0' },
    { version: '2.0.0', fields: { file: '../outside.pkg' } },
    { version: '2.0.0', changed: 'desktop-arm64-latest.json' },
  ])('with the feed %j the studio starts', async ({ version, fields, changed }) => {
    const computer = await playMac(version, fields);
    if (changed) computer.online.updates.tamperWith(changed);
    expect(await outcomeOf(computer)).toBe('starts');
    expect(pushed).toEqual([]);
  });

  test.each(['is changed', 'does not open'])(
    'an installer that %s leaves the error',
    async fault => {
      const { online, context, exit, record, playProgram } = await playMac('2.0.0');
      if (fault === 'is changed') online.updates.tamperWith('desktop-arm64-latest-2.0.0.pkg');
      else playProgram('open', 'exit 1');
      const startApp = vi.fn();
      await runUpdateSteps(context, startApp);
      await eventually(() => expect(pushed.at(-1)?.error).toBe(true));
      // A call of either function would add an entry, even without arguments, so the lone `false`
      // also proves that the studio neither started nor ended. The window stays with its error.
      expect([existsSync(record), ...startApp.mock.calls, ...exit.mock.calls]).toEqual([false]);
    },
  );

  test('a system that is too old is told so', async () => {
    const computer = await playMac('2.0.0');
    computer.context.release = '18.7.0';
    vi.stubEnv('DISPLAY', ':none');
    computer.playProgram('zenity', recorder(computer.record));
    expect(await outcomeOf(computer)).toBe('ends');
    expect((await readLines(computer.record)).at(-1)).toContain('a very old version of macOS');
    expect(computer.online.requests).toEqual([]);
  });
});

// Nothing is published here, so the studio starts in each row; `asks` tells whether a server was
// contacted. Development mode asks only when forced.
test.each([
  { platform: 'linux', asks: false },
  { platform: 'win32', argv: ['--skip-update'], asks: false },
  { platform: 'win32', settings: { updatePublicKey: '' }, asks: false },
  { platform: 'darwin', settings: { updatePublicKey: '' }, asks: false },
  { platform: 'darwin', mode: 'development', asks: false },
  { platform: 'darwin', mode: 'development', force: '1', asks: true },
])('the gate: %j', async ({ platform, argv = [], settings, mode = 'production', force, asks }) => {
  const computer = await playComputer({ platform: platform as NodeJS.Platform, argv });
  computer.setHosts(settings);
  vi.stubEnv('BUILD_MODE', mode);
  // Undefined removes the variable, so one from the developer's own shell doesn't count.
  vi.stubEnv('TARVO_FORCE_AUTO_UPDATE', force);
  expect(await outcomeOf(computer)).toBe('starts');
  expect(computer.online.requests.length > 0).toBe(asks);
});
