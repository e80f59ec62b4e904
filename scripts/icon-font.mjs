/** Makes the studio's icon font from the files in styles/icons/ and those it names of the icon package. */
import { createReadStream, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = join(root, 'styles/icons');
const packageIcons = join(root, 'node_modules/bootstrap-icons/icons');
const sheetName = 'virtual:icons.css';
const family = 'icomoon';
const firstCodePoint = 0xe900;

function listIcons() {
  const named = JSON.parse(readFileSync(join(folder, 'package-icons.json'), 'utf8'));
  const own = readdirSync(folder)
    .filter(file => file.endsWith('.svg'))
    .map(file => [basename(file, '.svg'), join(folder, file)]);
  const icons = Object.entries(named).map(([name, file]) => [
    name,
    join(packageIcons, `${file}.svg`),
  ]);
  return [...icons, ...own]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, path], index) => ({ name, path, codePoint: firstCodePoint + index }));
}

async function buildFont(icons) {
  const { SVGIcons2SVGFontStream } = await import('svgicons2svgfont');
  const { default: svg2ttf } = await import('svg2ttf');
  const { default: ttf2woff } = await import('ttf2woff');
  const stream = new SVGIcons2SVGFontStream({
    fontName: family,
    fontHeight: 1024,
    normalize: true,
    log: () => undefined,
  });
  const svg = new Promise((resolve, reject) => {
    let text = '';
    stream.on('data', part => {
      text += part;
    });
    stream.on('end', () => resolve(text)).on('error', reject);
  });
  for (const { name, path, codePoint } of icons) {
    const glyph = createReadStream(path);
    glyph.metadata = { name, unicode: [String.fromCodePoint(codePoint)] };
    stream.write(glyph);
  }
  stream.end();
  // Without a fixed time each build would name another file.
  return Buffer.from(ttf2woff(svg2ttf(await svg, { ts: 0 }).buffer));
}

const getSheet = (icons, source) => `
@font-face { font-family: "${family}"; src: url("${source}") format("woff"); }
[class^="icon-"], [class*=" icon-"] {
  font-family: "${family}" !important;
  font-style: normal;
  font-weight: normal;
  font-variant: normal;
  text-transform: none;
  line-height: 1;
  speak: never;
  -webkit-font-smoothing: antialiased;
}
${icons
  .map(({ name, codePoint }) => `.${name}::before { content: "\\${codePoint.toString(16)}"; }`)
  .join('\n')}`;

/** Gives pages the sheet `virtual:icons.css`. */
export const iconFont = () => ({
  name: 'icon-font',
  resolveId: id => (id === sheetName ? `\0${sheetName}` : null),
  async load(id) {
    if (id !== `\0${sheetName}`) return null;
    const icons = listIcons();
    const font = await buildFont(icons);
    return getSheet(icons, `data:font/woff;base64,${font.toString('base64')}`);
  },
});
