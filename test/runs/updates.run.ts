import { readFileSync } from 'node:fs';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { makeFolder } from 'test/helpers/folder';
import { screenOf } from 'test/helpers/screen';
import { isRunning, RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';

const readBuilt = (path: string) => readFileSync(new URL(`../../dist/${path}`, import.meta.url));
const manifest = JSON.parse(String(readBuilt('manifest.json')));
const workerPath = `${manifest.version}/bundles/worker/main.js`;

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;
const folder = makeFolder();

beforeAll(async () => {
  [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
});
afterEach(() => studio.close());
afterAll(() => Promise.all([display.stop(), online.stop()]));

/** This build, with its name in a page and in the worker. */
function publish(name: string, workerLine = `console.log('The worker of the ${name} set');`) {
  const files = Object.fromEntries(
    Object.keys(manifest.files).map(path => [path, readBuilt(path)]),
  );
  const changes = {
    'pages/index.html': String(files['pages/index.html']).replace('<html', `$& data-set="${name}"`),
    'worker/main.js': `${workerLine}\n${files['worker/main.js']}`,
  };
  online.updates.publishSet(manifest.version, { ...files, ...changes }, manifest);
}

function start(settings: NodeJS.ProcessEnv = {}) {
  const environment = {
    ...display.environment,
    TARVO_HOSTS: online.updates.trustedIn(online.environment.TARVO_HOSTS),
    // A machine that stalls must not pass for a server that is silent.
    TARVO_UPDATE_CHECK_MS: '60000',
    ...settings,
  };
  studio = new RunningStudio({ folder, isRelease: true, environment });
}

/** The names in the page and in the worker, once the engine has made the first scene. */
async function runningSet() {
  const hasScene = `globalThis.servicesManager?.getResource('ScenesService').views.activeScene?.id`;
  await waitFor('a scene', () => studio.evaluate('main', hasScene).catch(() => null));
  return [
    await studio.evaluate('main', 'document.documentElement.dataset.set'),
    /The worker of the (\w+) set/.exec(studio.output)?.[1],
  ];
}

test('with one byte of a file changed the installed set runs', async () => {
  publish('first');
  online.updates.tamperWith(workerPath);
  start();
  expect(await runningSet()).toEqual([undefined, undefined]);
  expect(studio.log).toContain('File failed to validate');
});

test('a slow download shows the updater window, and then its set runs', async () => {
  publish('first');
  const download = online.hold(`GET /${workerPath}`);
  start({ TARVO_UPDATE_WINDOW_MS: '1' });
  const { xdotool } = screenOf(display);
  const window = await waitFor('the updater window', () =>
    xdotool('search', '--onlyvisible', '--name', 'Updater$').catch(() => null),
  );
  expect(await xdotool('getwindowgeometry', window)).toContain('400x180');
  const browser = studio.processes.find(({ command }) => command.includes('updater-browser'))!;

  download.release();
  expect(await runningSet()).toEqual(['first', 'first']);
  expect(isRunning(browser)).toBe(false);
  expect(studio.log).not.toContain('[error]');
});

test('killed in the middle of the next set, it starts with the one before, without a network', async () => {
  publish('second');
  const download = online.hold(`GET /${workerPath}`);
  start();
  await download.arrived;
  await waitFor('the new page', () => /Downloaded .*index\.html/.test(studio.output));
  const main = studio.processes.find(({ command }) => command.includes('dist/main/main.js'))!;
  process.kill(main.pid, 'SIGKILL');
  await studio.ended;
  download.release();

  onTestFinished(online.fail(/./, 'nothing'));
  start({ TARVO_UPDATE_CHECK_MS: undefined });
  expect(await runningSet()).toEqual(['first', 'first']);
  expect(studio.log).toContain('No answer came in time');
});

test('after a set whose worker does not start twice the last good one runs', async () => {
  publish('broken', `throw new Error('A broken worker');`);
  for (let attempt = 0; attempt < 2; attempt++) {
    start({ DISPLAY: '' });
    expect(await studio.ended).toBe(1);
    expect(studio.log).toContain('The app will now shut down');
  }
  start();
  expect(await runningSet()).toEqual(['first', 'first']);
});
