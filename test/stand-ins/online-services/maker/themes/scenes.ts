/*
 * Draws the pictures of a look and packs them into the archive of a theme. A picture is built in
 * layers: the sky, the landscape that the look paints, then the title if there is one. The archive
 * holds one titled picture for each scene name and a config.json that refers to them by file name.
 */
import { createRequire } from 'node:module';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { type Look, size } from './looks';

const { width, height } = size;

/**
 * The place of a name is also its number in picture addresses, file names and ids, so a new order
 * changes them all.
 */
export const sceneNames = ['Starting Soon', 'Be Right Back', 'Thanks for Watching'];

/** Loaded late: most tests ask for no theme. */
function loadCanvas() {
  const require = createRequire(import.meta.url);
  const canvas: typeof import('@napi-rs/canvas') = require('@napi-rs/canvas');
  // Fonts are registered for the whole process, while this runs at every drawing; the test keeps
  // it to one registration.
  if (!canvas.GlobalFonts.has('Theme')) {
    const font = '@fontsource/roboto/files/roboto-latin-700-normal.woff2';
    canvas.GlobalFonts.registerFromPath(require.resolve(font), 'Theme');
  }
  return canvas;
}

/** A PNG; without a title, only the landscape. */
export function drawScene({ sky, accent, draw }: Look, title = '') {
  const canvas = loadCanvas().createCanvas(width, height);
  const context = canvas.getContext('2d');
  const gradient = context.createLinearGradient(0, 40, 0, 560);
  // The index serves as the offset, which has to lie between 0 and 1: two colours fit exactly, a
  // third would be refused.
  for (const [stop, color] of sky.entries()) gradient.addColorStop(stop, color);
  context.fillStyle = gradient;
  context.fillRect(0, 0, width, height);
  draw(context, accent);
  if (title) {
    context.fillStyle = accent;
    context.fillRect(width / 2 - 60, 350, 120, 8);
    Object.assign(context, { font: '84px Theme', textAlign: 'center', fillStyle: '#fff' });
    context.fillText(title.toUpperCase(), width / 2, 310);
  }
  return canvas.encode('png');
}

const node = (nodeType: string, schemaVersion: number, data: object) => ({
  nodeType,
  schemaVersion,
  ...data,
});

/** Each scene is one picture that fills the canvas. */
export async function packOverlay(look: Look) {
  const archive = new ZipFile();
  const scenes = [];
  for (const [place, name] of sceneNames.entries()) {
    const filename = `${place}.png`;
    archive.addBuffer(await drawScene(look, name), filename);
    // The scales turn pixels into fractions of the canvas: 1280 * (1 / 1280) = 1, its full width.
    const slot = {
      ...{ id: `${look.file}-item-${place}`, sceneNodeType: 'item', name: `${name} Screen` },
      ...{ x: 0, y: 0, scaleX: 1 / width, scaleY: 1 / height },
      content: node('ImageNode', 1, { filename }),
    };
    const slots = node('SlotsNode', 1, { items: [slot] });
    scenes.push({ name, sceneId: `${look.file}-scene-${place}`, slots });
  }
  const root = node('RootNode', 2, { scenes: node('ScenesNode', 2, { items: scenes }) });
  archive.addBuffer(Buffer.from(JSON.stringify(root)), 'config.json');
  // Must follow the last addBuffer. Without it the stream would not end, and buffer would wait
  // forever.
  archive.end();
  return buffer(archive.outputStream);
}
