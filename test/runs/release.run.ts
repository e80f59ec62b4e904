import { execFile } from 'node:child_process';
import { cpSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { promisify } from 'node:util';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { makeFolder } from 'test/helpers/folder';
import { Preview } from 'test/helpers/preview';
import { ownCheckout, RunningStudio } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;

/** `npm test` names the newest. */
const node = process.env.NEWEST_NODE || process.execPath;

/** As a fresh clone, which that Node has built. */
async function buildCheckout() {
  const checkout = makeFolder();
  const isSource = (path: string) =>
    !['.git', 'dist', 'node_modules'].includes(relative(ownCheckout, path));
  cpSync(ownCheckout, checkout, { recursive: true, filter: isSource });
  symlinkSync(join(ownCheckout, 'node_modules'), join(checkout, 'node_modules'));
  await promisify(execFile)(node, ['scripts/build.mjs'], { cwd: checkout });
  return checkout;
}

/** Started as users start it, in the data folder of an earlier version whose database lacks a field. */
beforeAll(async () => {
  const folder = makeFolder();
  const userData = join(folder, 'tarvo-client');
  cpSync(new URL('earlier-data.fixture', import.meta.url), userData, { recursive: true });
  const file = join(userData, 'persistent.realm');
  const database = JSON.parse(readFileSync(file, 'utf8'));
  delete database.tables.CustomizationState[0].pinnedStatistics;
  writeFileSync(file, JSON.stringify(database));

  const checkout = await buildCheckout();
  display = await startDisplay();
  const { environment } = display;
  studio = new RunningStudio({ folder, environment, isRelease: true, checkout, node });
  await Preview.find(studio);
});

afterAll(async () => {
  await studio.close();
  await display.stop();
});

const read = (service: string, member: string) =>
  studio.evaluate('main', `servicesManager.getResource('${service}').${member}`);

test('the data of an earlier version keep their theme, and gain what they lack', async () => {
  const page = await studio.page('main');
  expect(await page.locator('.day-theme').count()).toBeGreaterThan(0);
  expect(await page.locator('.night-theme').count()).toBe(0);
  expect(await read('CustomizationService', 'state.pinnedStatistics.cpu')).toBe(false);
  expect(studio.log).not.toContain('[error]');
  // So newer Nodes begin what they have to say about a program.
  expect(studio.output).not.toContain('(node:');
});

test('users get nothing that is meant for developers', async () => {
  const isEnabled = `views.featureIsEnabled('not yet for anybody')`;
  expect(await read('IncrementalRolloutService', isEnabled)).toBe(false);
  expect(await studio.evaluate('main', `'sm' in globalThis`)).toBe(false);

  // Also when the test runner has made the build. Only React's release build has its errors by number.
  const hasReleaseOfReact = `fetch(
    performance.getEntriesByType('resource').find(({ name }) => name.includes('/vendors')).name,
  ).then(async script => (await script.text()).includes('Minified React error'))`;
  expect(await studio.evaluate('main', hasReleaseOfReact)).toBe(true);
});

test('main process and worker have threads enough for disks and name servers that never answer', () => {
  const threadsOf = (program: string) => {
    const { pid } = studio.processes.find(({ command }) => command.includes(program))!;
    return /UV_THREADPOOL_SIZE=\d+/.exec(readFileSync(`/proc/${pid}/environ`, 'utf8'))?.[0];
  };
  const programs = ['dist/main/main.js', 'worker/main.js'];
  expect(programs.map(threadsOf)).toEqual(programs.map(() => 'UV_THREADPOOL_SIZE=64'));
});

test('the starter ends with the studio, in order', async () => {
  await studio.close();
  expect(await studio.ended).toBe(0);
  expect(readFileSync(join(studio.userData, 'appState'), 'utf8')).toContain('"clean_exit"');
});
