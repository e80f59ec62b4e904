/** Takes the pictures of docs/ anew: the editor and the gallery in each theme, each layout, and some dialogs. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import dayjs from 'dayjs';
import { build } from './build.mjs';
import { setUp } from './setup.mjs';

setUp({ forTests: true });
build();
const { runnerImport } = await import('vite');

const root = fileURLToPath(new URL('..', import.meta.url));
const load = async file =>
  (await runnerImport(join(root, file), { resolve: { tsconfigPaths: true } })).module;
const { setAccount } = await load('test/helpers/account.ts');
const { openAdvancedAudio } = await load('test/helpers/advanced-audio.ts');
const { Dialog } = await load('test/helpers/dialog.ts');
const { startDisplay } = await load('test/helpers/display.ts');
const { showExampleScene } = await load('test/helpers/example-scene.ts');
const { FirstSteps, installObs } = await load('test/helpers/first-steps.ts');
const { openGallery } = await load('test/helpers/gallery.ts');
const { GoLiveWindow, logInEverywhere } = await load('test/helpers/go-live.ts');
const { bindKey } = await load('test/helpers/hotkeys-page.ts');
const { openLogin } = await load('test/helpers/login.ts');
const { makeMedia } = await load('test/helpers/marked-film.ts');
const { Preview } = await load('test/helpers/preview.ts');
const { openSettings } = await load('test/helpers/settings.ts');
const { addWidget, openShowcase } = await load('test/helpers/showcase.ts');
const { SoundServer } = await load('test/helpers/sound-server.ts');
const { RunningStudio } = await load('test/helpers/studio.ts');
const { startOnlineServices } = await load('test/stand-ins/online-services/index.ts');
const { themeIds } = await load('util/theme-ids.ts');

const display = await startDisplay();
// The meters show only what they hear.
const sound = await SoundServer.start();
sound.playTone('speakers', 440, 0.2);
sound.playTone('room', 220, 0.05);
const environment = { ...display.environment, ...sound.environment };
let studio;

const call = (service, method, ...args) =>
  studio.evaluate('main', `sm.getResource('${service}').${method}(...${JSON.stringify(args)})`);

/** For each layout, what stands in its slots. */
const arrangements = {
  Default: ['Display', 'Minifeed', 'Scenes', 'Sources', 'Mixer'],
  TwoPane: ['Display', 'Scenes', 'Sources', 'Mixer', 'Minifeed'],
  Classic: ['Display', 'Scenes', 'Sources', 'Mixer'],
  FourByFour: ['Display', 'Minifeed', 'Mixer', 'Scenes', 'Sources'],
  Triplets: ['Mixer', 'Display', 'Scenes', 'StreamPreview', 'Minifeed', 'Sources'],
  OnePane: ['Display', 'Minifeed', 'Scenes', 'Sources', 'Mixer'],
  OnePaneR: ['Display', 'Minifeed', 'Scenes', 'Sources', 'Mixer'],
  Pyramid: ['Display', 'Scenes', 'Sources'],
};

/** With a palette, the file is a fraction of the size. */
async function takePicture(windowId, name, width = 'iw') {
  await sleep(1000); // colours fade into each other
  const errors = studio.log.match(/\[error\].*/g);
  if (errors) throw new Error(`The title bar is red:\n${errors.join('\n')}`);
  const filters = `scale=${width}:-1:flags=lanczos,split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=none`;
  const file = join(root, `docs/${name}.png`);
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', '-', '-lavfi', filters, file], {
    input: await studio.screenshot(windowId),
  });
}

async function takeSourceWindows() {
  const dialog = await Dialog.find(studio);
  const sources = await studio.evaluate('main', `sm.getResource('SourcesService').state.sources`);
  const findSource = name => Object.values(sources).find(source => source.name === name).sourceId;
  await call('SourcesService', 'showSourceProperties', findSource('Title'));
  await dialog.field('Font Size').waitFor();
  await takePicture('child', 'properties');
  await call('SourceFiltersService', 'showSourceFilters', findSource('Movie'));
  await dialog.addFilter('Sharpen');
  await dialog.addFilter('Color Correction');
  await dialog.choose('Visual Preset', 'Hearth');
  await takePicture('child', 'filters');
  await dialog.close();
}

async function takeKeysAndSound() {
  const page = await openSettings(studio, 'Hotkeys');
  await bindKey(page, 'Start Recording', 'Control+F9');
  await bindKey(page, 'Stop Recording', 'Control+F9');
  await bindKey(page, 'Save Replay', 'F10');
  await takePicture('child', 'settings-hotkeys');

  await call('SettingsService', 'setSettingValue', 'Output', 'Mode', 'Advanced');
  await call('SettingsService', 'setSettingValue', 'Output', 'RecTracks', 0b11);
  await openAdvancedAudio(studio);
  const microphone = page.getByRole('region', { name: 'Mic/Aux' });
  await microphone.getByRole('button', { name: 'Track 2' }).click();
  await microphone.getByRole('button', { name: 'Mic/Aux' }).click();
  await takePicture('child', 'advanced-audio');
}

async function findScene() {
  const preview = await Preview.find(studio);
  await preview.shows(1000, 930, [22, 41, 62]);
  return preview;
}

async function takeLayouts() {
  await call('CustomizationService', 'setTheme', 'night-theme');
  for (const [layout, elements] of Object.entries(arrangements)) {
    const slots = elements.map((element, index) => [element, { slot: `${index + 1}` }]);
    await call('LayoutService', 'changeLayout', layout);
    await call('LayoutService', 'setSlots', Object.fromEntries(slots));
    await findScene();
    await takePicture('main', `layouts/${layout}`, 800);
  }
}

async function takeThemes(windowId, prefix) {
  for (const theme of themeIds) {
    await call('CustomizationService', 'setTheme', theme);
    await takePicture(windowId, `${prefix}${theme}`);
  }
}

async function takeShowcase() {
  await call('CustomizationService', 'setTheme', themeIds[0]);
  await openShowcase(studio);
  await takePicture('child', 'showcase');
}

async function takeOutputSettings() {
  await call('SettingsService', 'setSettingValue', 'Output', 'Mode', 'Advanced');
  await openSettings(studio, 'Output');
  await takePicture('child', 'settings-output');
}

async function takeEditor() {
  const login = await openLogin(studio);
  await takePicture('main', 'login');
  await login.getByRole('button', { name: 'Skip' }).click();
  await call('CustomizationService', 'setMediaBackupOptOut', true); // no server would take the files
  await setAccount(studio, 'kick'); // its login asks no server
  const removeFiles = await showExampleScene(studio);
  const preview = await findScene();
  await preview.click(1300, 400);
  for (const tip of ['SceneCollectionsHelpTip', 'login_prompt']) {
    await call('DismissablesService', 'dismiss', tip);
  }
  mkdirSync(join(root, 'docs/layouts'), { recursive: true });
  await takeThemes('main', '');
  await takeLayouts();
  await takeShowcase();
  await takeOutputSettings();
  await openGallery(studio);
  await takeThemes('child', 'gallery-');
  await call('CustomizationService', 'setTheme', 'night-theme');
  await takeSourceWindows();
  await takeKeysAndSound();
  await openSettings(studio, 'Stream');
  await takePicture('child', 'settings-stream');
  removeFiles();
}

async function takeGoingLive(online) {
  await logInEverywhere(studio, online);
  await call('StreamSettingsService', 'setSettings', { warnNoVideoSources: false });
  const window = await GoLiveWindow.open(studio);
  await window.dialog.type('Title', 'Chess at nine');
  await window.toggle('Kick', 'YouTube', 'Facebook');
  await window.dialog.field('Facebook Page').waitFor();
  await window.dialog.type('Description', 'Openings for beginners');
  await takePicture('child', 'go-live');
  const lastPlatform = online.hold('POST /youtube/v3/liveBroadcasts');
  await window.confirm();
  await lastPlatform.arrived;
  await takePicture('child', 'go-live-checklist');
  lastPlatform.release();
  await window.dialog.closed();
}

async function takeCalendar(online) {
  const at = (days, hour) => dayjs().add(days, 'day').hour(hour).startOf('hour');
  for (const [title, start, lifeCycleStatus] of [
    ['Openings for beginners', at(-7, 21), 'complete'],
    ['Blitz with viewers', at(-4, 19), 'complete'],
    ['Endgames', at(3, 20), 'created'],
  ]) {
    const snippet = { title, scheduledStartTime: start.toISOString() };
    online.youtube.addBroadcast({ snippet, status: { lifeCycleStatus } });
  }
  online.facebook.addLiveVideo('me', {
    title: 'Painting with oil',
    event_params: { start_time: at(3, 15).unix(), status: 'SCHEDULED_UNPUBLISHED' },
  });
  await call('CustomizationService', 'setSettings', { livedockCollapsed: true });
  await call('NavigationService', 'navigate', 'StreamScheduler');
  await (await studio.page('main')).getByTitle('Painting with oil').waitFor();
  await takePicture('main', 'calendar');
  await call('NavigationService', 'navigate', 'Studio');
}

async function takeWidgetWindow(online) {
  await logInEverywhere(studio, online);
  online.widgets.change('alertbox', { donation_alert_duration: 30_000 });
  const dialog = await addWidget(studio, 'Alert Box');
  await dialog.button('Donation').click();
  // That of the scene, and its copy in the window.
  while (online.widgets.pagesOf('alertbox') < 2) await sleep(100);
  await dialog.button('Play Alert').first().click();
  await sleep(3000);
  await takePicture('child', 'widget-window');

  await dialog.button('General Settings').click();
  await dialog.page.getByText('Click here').click();
  await dialog.button('Alert').click();
  await dialog.page.getByRole('menuitem', { name: 'Donations', exact: true }).click();
  await dialog.page.keyboard.type('Large tips\n', { delay: 100 });
  // The pages load anew after a save.
  await sleep(5000);
  online.widgets.fire('donation');
  await sleep(2000);
  await takePicture('child', 'widget-editor');
  await dialog.close();
}

async function takeClips() {
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-clips-'));
  const films = [
    'mandelbrot=s=640x360:start_scale=0.02',
    'gradients=s=640x360:c0=0x3a1c71:c1=0xff7a59:c2=0xffd166:n=3:seed=1',
    'life=s=64x36:seed=1:life_color=0x80f5d2:death_color=0x09161d,scale=640:360:flags=neighbor',
    'gradients=s=640x360:c0=0x2b5bd7:c1=0x80f5d2:n=2:type=spiral:seed=2',
    'mandelbrot=s=640x360',
  ];
  for (const [place, film] of films.entries()) {
    const path = join(folder, `${place}.mp4`);
    await makeMedia(film, '-t', `${3 + place * 2}`, '-pix_fmt', 'yuv420p', path);
    await call('HighlighterService', 'addClips', [{ path }], undefined, 'Manual');
  }
  await call('DismissablesService', 'dismiss', 'login_prompt');
  await call('HighlighterService', 'setTransition', { type: 'cube' });
  await call('NavigationService', 'navigate', 'Highlighter', {}, 'highlighter');
  await (await studio.page('main')).locator('[data-clip-id]').nth(1).hover();
  await takePicture('main', 'clips');
  rmSync(folder, { recursive: true });
}

async function takeFirstSteps(online) {
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-first-steps-'));
  installObs(folder, ['Streaming', 'Recording']);
  const camera = ['-f', 'lavfi', '-i', 'mandelbrot=s=640x360:r=10:start_scale=0.02'];
  const devices = { TARVO_ENGINE_TEST_DEVICES: JSON.stringify({ 'Test Camera': camera }) };
  studio = new RunningStudio({
    environment: { ...environment, ...online.environment, ...devices },
    folder,
    isNewUser: true,
  });
  try {
    const steps = await FirstSteps.find(studio);
    const take = async (title, name) => {
      await steps.shows(title);
      await takePicture('main', name);
    };
    mkdirSync(join(root, 'docs/first-steps'), { recursive: true });
    await steps.button('Live Streaming').click();
    await take('Welcome to Quillmarch!', 'first-steps/welcome');
    await steps.logInWithTwitch();
    await take('1-Click Import', 'first-steps/fresh-or-import');
    await steps.button('Start Fresh').click();
    await sleep(4000); // the camera starts
    await take('Set up your mic & webcam', 'first-steps/devices');
    await steps.button('Continue').click();
    await take('Afterglow', 'first-steps/theme');
    await steps.button('Skip').click();
    await Preview.find(studio);
    await call('OnboardingService', 'setImport', 'obs');
    await call('OnboardingService', 'start', { isImport: true });
    await take('App Store', 'first-steps/import');

    const goals = await studio.evaluate('main', `sm.getResource('GrowService').views.goalOptions`);
    for (const goal of [goals[0], goals[2]]) await call('GrowService', 'addGoal', goal);
    await call('CustomizationService', 'setSettings', { livedockCollapsed: true });
    await call('NavigationService', 'navigate', 'Grow');
    await steps.button('Progress').click();
    await call('GrowService', 'incrementGoal', goals[0].type, 11);
    await take('My Goals', 'grow');
  } finally {
    await studio.closeAndRemoveData();
  }
}

async function withStudio(hosts, take) {
  studio = new RunningStudio({ environment: { ...environment, ...hosts } });
  try {
    await Preview.find(studio);
    await take();
  } finally {
    await studio.closeAndRemoveData();
  }
}

const online = await startOnlineServices({ withIngests: true });
try {
  await takeFirstSteps(online);
  await withStudio({}, takeEditor);
  await withStudio({}, takeClips);
  await withStudio(online.environment, async () => {
    await takeGoingLive(online);
    await takeCalendar(online);
  });
  await withStudio(online.environment, () => takeWidgetWindow(online));
} finally {
  await Promise.all([display.stop(), sound.stop(), online.stop()]);
}
