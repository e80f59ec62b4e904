import { execFile } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox } from 'test/helpers/editor';
import { eventually } from 'test/helpers/eventually';
import { Preview } from 'test/helpers/preview';
import { openSettings } from 'test/helpers/settings';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { endSuccessor } from 'test/helpers/successor';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

const uploads = /^PUT \/support-archives\//;

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;
let page: Page;

const button = (name: string) => page.getByRole('button', { name, exact: true });

/** As another program pastes it. */
const isCopied = (text: string) =>
  eventually(async () => {
    const paste = ['-selection', 'clipboard', '-out'];
    const { stdout } = await promisify(execFile)('xclip', paste, { env: display.environment });
    expect(stdout).toBe(text);
  });

beforeAll(async () => {
  [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
  studio = new RunningStudio({ environment: { ...display.environment, ...online.environment } });
  await Preview.find(studio);
  page = await openSettings(studio, 'Get Support');
});
afterAll(async () => {
  await endSuccessor(studio);
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), online.stop()]);
});

test('the links lead to the help centre, the community and the folder', async () => {
  const site = online.originOf('maker');
  const links = {
    'Quillmarch Support': `${site}/hc/en-us`,
    'Community Discord': site,
    'Show Cache Directory': studio.userData,
  };
  for (const [name, address] of Object.entries(links)) {
    await button(name).click();
    await eventually(() => expect(online.browser.opened.at(-1)?.replace(/\/$/, '')).toBe(address));
  }
});

test('uploads that fail say so, and can be repeated', async () => {
  const recover = online.fail(uploads, 403);
  await button('Upload Diagnostic Report').click();
  await answerBox(page, 'Error Uploading Diagnostic Report', 'Close');
  await button('Upload Cache to Developers').click();
  await answerBox(page, 'could not be uploaded', 'OK');
  recover();

  const { arrived, release } = online.hold(uploads);
  await button('Upload Cache to Developers').click();
  await arrived;
  await button('Upload Cache to Developers').click();
  release();
  const [name] = online.support.archives.keys();
  await answerBox(page, `The file name ${name} has been copied`, 'OK');
  await isCopied(name);
  expect(online.support.archives.size).toBe(1);
});

test('the id of a report is copied, and told in the main window once the settings are closed', async () => {
  await button('Upload Diagnostic Report').click();
  const code = await page.getByRole('textbox', { name: 'Report ID' }).inputValue();
  expect(online.support.reports.get(code)).toMatch(/Graphics:\s+GPU 1:\s+Name: \w/);
  await isCopied(code);
  await studio.evaluate('child', `navigator.clipboard.writeText('Something else')`);
  await button('Copy').click();
  await isCopied(code);
  await answerBox(page, 'Uploaded Successfully', 'Close');

  const { arrived, release } = online.hold('POST /api/v6/desktop/reports');
  await button('Upload Diagnostic Report').click();
  await arrived;
  expect(await button('Upload Diagnostic Report').isDisabled()).toBe(true);
  await studio.evaluate(
    'main',
    `sm.getResource('WindowsService').actions.return.closeChildWindow()`,
  );
  release();
  const [, late] = online.support.reports.keys();
  await answerBox(await studio.page('main'), `Report ID: ${late}`, 'OK');
  await isCopied(late);
});

test('only Windows has the switch for crash dumps', async () => {
  await openSettings(studio, 'Get Support');
  const box = page.getByRole('checkbox', { name: 'additional information on a crash' });
  expect(await box.count()).toBe(0);

  await page.addInitScript(() => {
    const { parse } = JSON;
    JSON.parse = (text, revive) =>
      parse(String(text).replace('"platform":"linux"', '"platform":"win32"'), revive);
  });
  await studio.evaluate('child', 'setTimeout(() => location.reload())');
  for (const isOn of [false, true]) {
    await box.click();
    await eventually(async () => {
      expect(await box.isChecked()).toBe(isOn);
      expect(existsSync(join(studio.userData, 'CrashMemoryDump'))).toBe(isOn);
    });
  }
});

test('the cache is deleted only after a warning that names the scene collections', async () => {
  const file = join(studio.userData, 'old.txt');
  writeFileSync(file, '');
  const warning = 'all your scene collections will be deleted';
  await button('Delete Cache and Restart').click();
  await answerBox(page, warning, 'Cancel');

  await button('Delete Cache and Restart').click();
  expect(existsSync(file)).toBe(true);
  // The window closes under the click.
  await button('OK')
    .click()
    .catch(() => {});
  expect(await studio.ended).toBe(0);
  await waitFor(
    'the next run',
    () => !existsSync(file) && studio.log.includes('Bundle Id'),
    40_000,
  );
});
