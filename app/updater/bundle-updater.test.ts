import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { digestsOf } from 'test/stand-ins/online-services/maker/updates';
import { expect, test, vi } from 'vitest';
import { bundleUpdater } from './bundle-updater';
import { playComputer, writeFiles } from './computer.fixture';
import { limits, type UpdateContext } from './context';

/**
 * Two of the three files carry the name, so a new set costs two downloads; the shared one has the
 * same digest everywhere and is copied from the installed set. Its space and `#` need escaping in
 * an address. The worker imports a package and an engine that no manifest lists, so it runs only
 * if the links to the installation are in place.
 */
const setOf = (name: string) => ({
  'pages/index.html': `page of ${name}`,
  'pages/bundles/shared #1.js': 'the same in every set',
  'worker/main.js': `
    import packageName from 'a-package';
    const engine = await import(new URL('../engine/main.js', import.meta.url));
    console.log('worker of ${name}', packageName, engine.default);`,
});
/**
 * The version has to equal that of the played computer, or `openManifest` throws. The name within
 * `renderer.js` shows that the manifest in use belongs to the same set as the files.
 */
const fieldsOf = (name: string) => ({
  version: '1.2.0',
  'renderer.js': `renderer-${name}.js`,
  'vendors~renderer.js': 'vendors.js',
});
const manifestCall = 'GET /1.2.0/bundles/manifest.json';
const workerCall = 'GET /1.2.0/bundles/worker/main.js';

async function install(system?: Partial<UpdateContext>) {
  const computer = await playComputer(system);
  const { folders, online, context } = computer;
  const manifest = { ...fieldsOf('installed'), files: digestsOf(setOf('installed')) };
  // The engine lies in `dist` but not in the manifest, as something that a downloaded set reaches
  // through a link. The `package.json` above `dist` makes Node read the `.js` files there as ES
  // modules.
  writeFiles(join(folders.app, 'dist'), {
    ...setOf('installed'),
    'manifest.json': JSON.stringify(manifest),
    'engine/main.js': `export default 'engine'`,
    '../package.json': '{"type":"module"}',
    '../node_modules/a-package/index.js': `module.exports = 'package'`,
  });
  return {
    ...computer,
    versionFolder: join(folders.userData, 'bundles/1.2.0'),
    // Later arguments win, so a test can add a file, or replace a field such as the version,
    // without building a set of its own.
    publish: (name: string, files: object = {}, fields: object = {}) =>
      online.updates.publishSet(
        '1.2.0',
        { ...setOf(name), ...files },
        { ...fieldsOf(name), ...fields },
      ),
    // Counts from the beginning of the test and leaves out the manifest and its signature.
    downloads: () => online.requestsTo(/bundles\/(pages|worker)/).map(({ call }) => call),
    /** Which set a start runs. It must be whole, and its worker must find the installation. */
    async start() {
      const bundles = await bundleUpdater(context);
      const read = (path: string) => readFileSync(join(bundles.folder, path), 'utf8');
      // The page tells which set this is, and the loop below holds the other files against that
      // name. A page of one set beside the worker of another would fail there.
      const name = read('pages/index.html').replace('page of ', '');
      for (const [path, content] of Object.entries(setOf(name))) expect(read(path)).toBe(content);
      // Throws when the worker ends with an error, so an import that isn't found fails the test
      // too.
      const printed = execFileSync(process.execPath, [join(bundles.folder, 'worker/main.js')]);
      expect(String(printed)).toBe(`worker of ${name} package engine\n`);
      expect(bundles.getBundleNames(['renderer.js'])).toEqual({
        'renderer.js': `renderer-${name}.js`,
      });
      // A set says by its name whether its worker starts.
      await (name.startsWith('broken') ? bundles.discard() : bundles.confirm());
      return name;
    },
  };
}
type Installation = Awaited<ReturnType<typeof install>>;

test('only what is new is downloaded, once, and sets that are no longer used go', async () => {
  const { publish, start, downloads, online, folders, versionFolder } = await install();
  writeFiles(folders.userData, { 'bundles/1.1.0/manifest.json': '{}' });
  // The published files equal the installed ones, so `assemble` returns the installed folder and
  // nothing is fetched. As this set has a document, confirming it still writes `manifest.json` and
  // clears away the folder of version 1.1.0.
  publish('installed');
  expect(await start()).toBe('installed');
  expect(readdirSync(join(folders.userData, 'bundles'))).toEqual(['1.2.0']);
  expect(readdirSync(versionFolder)).toContain('manifest.json');

  const added = { 'pages/added.css': 'in both new sets' };
  publish('first', added);
  expect([await start(), await start()]).toEqual(['first', 'first']);
  // The page, the worker and `added.css` make three, and the second start adds none. For the next
  // set `added.css` is copied from the one before, so only two more come: 3 + 2 = 5.
  expect(downloads()).toHaveLength(3);
  publish('second', added);
  expect(await start()).toBe('second');
  expect(downloads()).toHaveLength(5);
  // These are `manifest.json`, the folder of the second set and its signature. Confirming removed
  // what belonged to the first.
  expect(readdirSync(versionFolder)).toHaveLength(3);

  online.fail(/./, 'hang-up');
  expect(await start()).toBe('second');
});

test('a set that does not start is downloaded once more, and then the last good one runs', async () => {
  const { publish, start, downloads } = await install();
  publish('broken');
  expect([await start(), await start(), await start()]).toEqual(['broken', 'broken', 'installed']);
  // Each failed start removes the folder, so the second one fetches the page and the worker again:
  // 2 + 2 = 4. By the third, the failures file holds two characters and the set is passed over
  // without a download.
  expect(downloads()).toHaveLength(4);
  publish('good');
  expect(await start()).toBe('good');
  publish('broken again');
  const names = [await start(), await start(), await start(), await start()];
  // The fourth start shows that the failures are still remembered after a good start. They are
  // counted by manifest, so the set published next begins at none.
  expect(names).toEqual(['broken again', 'broken again', 'good', 'good']);
  publish('better');
  expect(await start()).toBe('better');
});

test('a file that does not come holds up no start, and is there for a later one', async () => {
  const { publish, start, downloads, online, log, versionFolder } = await install();
  publish('first');
  expect(await start()).toBe('first');
  publish('second');
  const download = online.hold(workerCall);
  // After 300 ms in which nothing arrives the start goes on with the first set, while the download
  // stays open and can still finish in the background.
  limits.silence = 300;
  expect(await start()).toBe('first');
  download.release();
  await eventually(() => expect(log()).toContain('The bundles of the next start are complete'));
  const count = downloads().length;
  // The elements are evaluated in order, so the downloads are counted after the start has ended.
  expect([await start(), downloads().length]).toEqual(['second', count]);

  // Without the one file the set that has run before isn't whole either.
  const [folder] = readdirSync(versionFolder).filter(name => /^\w+$/.test(name));
  // Confirming the second set removed the first, so `folder` can only be that of the second.
  rmSync(join(versionFolder, folder, 'worker/main.js'));
  online.hold(workerCall);
  expect(await start()).toBe('installed');
});

// Each row has a title, a way to spoil the published set and a text that the log must then
// contain. The four paths fail `staysInside` for different reasons: a name made of dots, an empty
// first folder, a backslash, and a folder that no set replaces.
test.each<[string, (installation: Installation) => unknown, string]>([
  [
    'a changed file',
    ({ online }) => online.updates.tamperWith('1.2.0/bundles/worker/main.js'),
    'File failed to validate',
  ],
  [
    'a changed manifest',
    ({ online }) => online.updates.tamperWith('1.2.0/bundles/manifest.json'),
    'The signature is wrong',
  ],
  ['no signature', ({ online }) => online.fail(`${manifestCall}.sig`, 404), 'got status: 404'],
  ['another version', ({ publish }) => publish('bad', {}, { version: '1.1.0' }), 'version 1.1.0'],
  ...['pages/../../../x', '/x', 'pages/..\\..\\x', 'engine/main.js'].map(
    (path): [string, (installation: Installation) => unknown, string] => [
      `the path ${path}`,
      ({ publish }) => publish('bad', { [path]: 'x' }),
      'leaves its folder',
    ],
  ),
  ['a file that is cut', ({ online }) => online.fail(workerCall, 'cut'), 'Failed to download 1'],
])('with %s the set before runs', async (_, spoil, reason) => {
  const installation = await install();
  const { publish, start, online, log } = installation;
  publish('bad');
  // Comes after publishing, because some rows change what is already online. A row may return a
  // function that undoes its change.
  const mend = spoil(installation);
  expect(await start()).toBe('installed');
  expect(log()).toContain(reason);

  if (typeof mend === 'function') mend();
  publish('good');
  expect(await start()).toBe('good');
  // The same fault again, now with a good set in the cache: the start must fall back to that one
  // and not to the installed one.
  publish('bad');
  spoil(installation);
  expect(await start()).toBe('good');
  // A bad path is refused while the manifest is read, before its file is asked for.
  expect(online.requestsTo(/\/x$/)).toEqual([]);
});

test('the cached set is checked at each start', async () => {
  const { publish, start, online, context, versionFolder } = await install();
  publish('new');
  // Downloads the set without confirming it, so its folder exists but `manifest.json` doesn't name
  // it yet.
  const { folder } = await bundleUpdater(context);
  const stray = 'worker/node_modules/a-package/index.js';
  // Node would find this package before the linked one, as it lies nearer to the worker, which
  // would then print `another`. The next start has to remove it and fetch the changed page again.
  writeFiles(folder, { [stray]: `module.exports = 'another'`, 'pages/index.html': 'changed' });
  expect(await start()).toBe('new');

  const goOnline = online.fail(/./, 503);
  writeFiles(folder, { 'pages/index.html': 'changed' });
  // The changed page has no other source while offline, so the cached set can't be made whole.
  expect(await start()).toBe('installed');
  goOnline();
  expect(await start()).toBe('new');

  online.fail(/./, 503);
  rmSync(`${folder}.sig`);
  expect(await start()).toBe('installed');
  // Falling back to the installed set, which has no document, leaves the cached manifest as it
  // was.
  expect(existsSync(join(versionFolder, 'manifest.json'))).toBe(true);
});

test('a file is tried three times, but one that hangs once, as is the manifest', async () => {
  const { publish, start, online, log } = await install();
  // Emptying the list makes each call count only the requests since the one before.
  const attempts = () => online.requests.splice(0).filter(({ call }) => call === workerCall).length;
  publish('first');
  // Five failures cover the three attempts of the first start and two of the second, whose third
  // attempt succeeds.
  online.fail(workerCall, 500, 5);
  expect([await start(), attempts()]).toEqual(['installed', 3]);
  expect([await start(), attempts()]).toEqual(['first', 3]);

  publish('second');
  online.fail(workerCall, 'nothing');
  limits.file = 300;
  expect(await start()).toBe('first');
  expect(attempts()).toBeLessThan(2);
  expect(log()).toContain('Operation timed out...');

  online.fail(manifestCall, 'nothing');
  limits.check = 300;
  expect(await start()).toBe('first');
});

// Each change makes `isLocalOnly` true or makes it throw, and `bundleUpdater` answers both with
// the installed set.
test.each<[string, (installation: Installation) => unknown]>([
  ['without a key', ({ setHosts }) => setHosts({ updatePublicKey: '' })],
  ['with a broken setting', () => vi.stubEnv('TARVO_HOSTS', 'nonsense')],
  ['with the switch', ({ context }) => context.argv.push('--local-bundles')],
  [
    'with the marker',
    ({ folders }) => writeFiles(folders.executable, { 'force-local-bundles': '' }),
  ],
  ['in a build for developers', () => vi.stubEnv('BUILD_MODE', 'development')],
])('%s no request leaves, and no cached set runs', async (_, change) => {
  const installation = await install();
  installation.publish('new');
  // Puts a set in the cache first, so that the start after the change has one it could wrongly
  // use.
  expect(await installation.start()).toBe('new');
  installation.online.requests.length = 0;
  change(installation);
  expect(await installation.start()).toBe('installed');
  expect(installation.online.requests).toEqual([]);
});

test('macOS and testers have manifests of their own', async () => {
  const { online, start } = await install({ platform: 'darwin', argv: ['studio', '--bundle-qa'] });
  // Only the folder in the address carries `-mac`; the version within the manifest remains 1.2.0,
  // which is what `openManifest` compares.
  online.updates.publishSet('1.2.0-mac', setOf('qa'), fieldsOf('qa'), 'manifest-qa.json');
  expect(await start()).toBe('qa');
});
