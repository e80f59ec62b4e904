/*
 * Plays the web pages from which a studio installs things, together with the files they offer.
 * `shop` makes a page of buttons whose scripts call the studio's own interface in the window, or
 * this server. The app store changes `apps.installed`, while the library and theme pages hand the
 * studio addresses under `/marketplace/`. The overlay behind one of them is packed when it is
 * first fetched.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { paint } from 'test/helpers/paint';
import { createZip } from 'util/create-zip';
import { page, picture } from '../pages';
import { demand, Reply } from '../replies';
import type { Routes } from '../server';
import { manifests } from './app-files';
import type { Apps } from './apps';

const node = (nodeType: string, data: object) => ({ schemaVersion: 1, nodeType, ...data });

/** One scene, filled by a white video of 1920x1080. */
async function packOverlay() {
  // The video, the config and the archive all lie in a directory of their own, which is removed
  // even if packing fails.
  const dir = await mkdtemp(join(tmpdir(), 'stand-in-overlay-'));
  try {
    await paint(join(dir, 'snow.mkv'), 'white', '1920x1080');
    // The scales turn pixels into fractions of the canvas: 1920 × 1/1920 = 1, the whole width, and
    // likewise for the height.
    const slot = {
      ...{ id: 'snow', sceneNodeType: 'item', name: 'Snow', x: 0, y: 0 },
      ...{ scaleX: 1 / 1920, scaleY: 1 / 1080 },
      content: node('VideoNode', { filename: 'snow.mkv', settings: { clearWhenEnded: false } }),
    };
    const scene = { name: 'Starting Soon', slots: node('SlotsNode', { items: [slot] }) };
    const root = node('RootNode', { scenes: node('ScenesNode', { items: [scene] }) });
    await writeFile(join(dir, 'config.json'), JSON.stringify(root));
    await createZip(join(dir, 'archive'), { dir });
    // The await matters: without it the directory would be removed while the file is still being
    // read.
    return await readFile(join(dir, 'archive'));
  } finally {
    await rm(dir, { recursive: true });
  }
}

/**
 * In the same fractions, a box of 800x600 takes about 0.42 of the width and 0.56 of the height.
 */
const alertTheme = {
  ...{ name: 'Harbour Alerts', type: 0, settings: { width: 800, height: 600 } },
  ...{ x: 0.25, y: 0, scaleX: 1 / 1920, scaleY: 1 / 1080 },
};

/** `buttons` are scripts by their labels. What they `tell`, or fail with, stands below them. */
function shop(title: string, buttons: Record<string, string>, atStart = '') {
  const { headers, body } = page(title);
  // Labels are quoted, but each script goes in as it is, as the body of an async function. It must
  // be valid there, and must not contain a closing script tag.
  const actions = Object.entries(buttons).map(
    ([label, script]) => `${JSON.stringify(label)}: async () => { ${script} }`,
  );
  // The scripts of the buttons can use `studio`, `fileOf`, `tell` and `showProgress`, which are
  // declared before them. A `percent` of 0.5 is told as 50 %. `atStart` runs last, when the names
  // and the buttons exist.
  const script = `
    const studio = window.quillmarchOBS;
    const fileOf = name => location.origin + '/marketplace/' + name;
    const told = document.querySelector('p');
    const tell = text => { told.textContent = text };
    const showProgress = ({ percent }) => tell(Math.round(percent * 100) + ' % downloaded');
    for (const [textContent, action] of Object.entries({ ${actions.join()} })) {
      const onclick = () => action().catch(tell);
      told.before(Object.assign(document.createElement('button'), { textContent, onclick }));
    }
    ${atStart}`;
  const style =
    'button { display: block; width: 100%; margin: .5rem 0; padding: .6rem; font: inherit }';
  // The script stands behind the body because it looks for the page's paragraph at once.
  return new Reply(200, headers, `${body}<style>${style}</style><script>${script}</script>`);
}

/** The theme library and the app store, with a few things to install. */
export function storeRoutes(apps: Apps): Routes {
  let overlay: Promise<Buffer> | undefined;
  const appIds = Object.keys(manifests) as Apps['installed'];

  function showAppStore() {
    const ask = (id: string, action: string) =>
      `await fetch('/api/v1/app/${id}/${action}', { method: 'POST' });`;
    // Three buttons for each app. `ask` only writes the text of a request, which is sent when the
    // button is clicked.
    const buttons = appIds.flatMap(id => [
      [`Install ${id}`, `${ask(id, 'install')} studio.reloadProductionApps()`],
      [`Open ${id}`, `studio.navigateToApp('${id}')`],
      [`Uninstall ${id}`, ask(id, 'uninstall')],
    ]);
    // The question mark lets the page load in a plain browser as well, where the window has no
    // studio.
    return shop(
      'App store',
      { ...Object.fromEntries(buttons), 'My apps': `location.hash = 'installed-apps'` },
      `studio?.onPaypalAuthSuccess(() => tell('The payment is allowed'))`,
    );
  }

  function setInstalled(id: string, isInstalled: boolean) {
    demand(id in manifests, 'an app of the store');
    // Built anew from the list of all apps, so the order is that of the manifests and installing
    // twice adds nothing. With only the second app installed, installing the first gives both, the
    // first one in front.
    apps.installed = appIds.filter(app =>
      app === id ? isInstalled : apps.installed.includes(app),
    );
    return {};
  }

  return {
    'GET /library/app-store*': showAppStore,
    'POST /api/v1/app/:id/install': (_, id) => setInstalled(id, true),
    'POST /api/v1/app/:id/uninstall': (_, id) => setInstalled(id, false),
    'GET /library*': () =>
      shop('Library', {
        'Install the overlay': `await studio.installOverlay(fileOf('harbour.overlay'), 'Harbour', showProgress)`,
        'Install the widget theme': `await studio.installWidgets([fileOf('harbour.widget')])`,
        'Add the badge': `
          const { id } = (await studio.getScenes()).find(scene => scene.isActiveScene);
          await studio.addCollectibleToScene('Badge', id, fileOf('harbour/badge.svg'), 'image');
          tell('The badge is in your scene')`,
      }),
    'GET /alert-box-themes': () =>
      shop('Alert box themes', {
        'Install the theme': `await studio.installWidgets([fileOf('harbour.widget')], showProgress)`,
      }),
    'GET /marketplace/harbour.overlay': async () => {
      // The promise is kept, not the finished archive, so requests that come during the packing
      // share it.
      overlay ??= packOverlay();
      return new Reply(200, { 'content-type': 'application/zip' }, await overlay);
    },
    // The developer tools ask for it, which open beside a store in the sandbox.
    'GET /.well-known/*': () => new Reply(404),
    'GET /marketplace/harbour.widget': () => alertTheme,
    'GET /marketplace/:theme/badge.svg': (_, theme) => picture(theme),
  };
}
