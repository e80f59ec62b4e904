/** Takes the pictures of docs/ anew: the studio with a scene and the gallery of controls, in each theme. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';
import { setUp } from './setup.mjs';

setUp({ forTests: true });
build();
const { runnerImport } = await import('vite');

const root = fileURLToPath(new URL('..', import.meta.url));
const load = async file =>
  (await runnerImport(join(root, file), { resolve: { tsconfigPaths: true } })).module;
const { startDisplay } = await load('test/helpers/display.ts');
const { showExampleScene } = await load('test/helpers/example-scene.ts');
const { openGallery } = await load('test/helpers/gallery.ts');
const { Preview } = await load('test/helpers/preview.ts');
const { RunningStudio } = await load('test/helpers/studio.ts');
const { themeIds } = await load('util/theme-ids.ts');

const display = await startDisplay();
const studio = new RunningStudio({ environment: display.environment });

async function takePictures(windowId, prefix) {
  for (const theme of themeIds) {
    await studio.evaluate('main', `sm.getResource('CustomizationService').setTheme('${theme}')`);
    await sleep(1000); // colours fade into each other
    writeFileSync(join(root, `docs/${prefix}${theme}.png`), await studio.screenshot(windowId));
  }
}

try {
  const preview = await Preview.find(studio);
  const removeFiles = await showExampleScene(studio);
  await preview.shows(1000, 930, [22, 41, 62]);
  await preview.click(1300, 400);
  mkdirSync(join(root, 'docs'), { recursive: true });
  await takePictures('main', '');
  await openGallery(studio);
  await takePictures('child', 'gallery-');
  removeFiles();
} finally {
  await studio.closeAndRemoveData();
  await display.stop();
}
