/** Makes the studio's icon font from the two tables in styles/icons/. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { FillType, Path2D, PathOp, StrokeCap, StrokeJoin } from '@napi-rs/canvas';

const root = fileURLToPath(new URL('..', import.meta.url));
const sheetName = 'virtual:icons.css';
const family = 'icomoon';
const firstCodePoint = 0xe900;

const read = path => readFileSync(join(root, path), 'utf8');

/** Fonts fill by the direction of an outline and know no other rule. */
function evenOddShape(data) {
  const path = new Path2D(data);
  path.setFillType(FillType.EvenOdd);
  return path;
}

const toOutline = shape => shape.simplify().asWinding().toSVGString();

const strokeShape = (data, width) =>
  new Path2D(data).stroke({ width, cap: StrokeCap.Round, join: StrokeJoin.Round });

/** Ours are paths on a grid of 16: an area to `fill`, a `line` to draw, a line to `cut` out. */
function drawIcon({ fill = '', line = '', cut = '' }) {
  const shape = evenOddShape(fill)
    .op(strokeShape(line, 1), PathOp.Union)
    .op(strokeShape(cut, 1.8), PathOp.Difference);
  return `<svg viewBox="0 0 16 16"><path d="${toOutline(shape)}"/></svg>`;
}

const readPackageIcon = name =>
  read(
    name.startsWith('brands/')
      ? `node_modules/@fortawesome/fontawesome-free/svgs/${name}.svg`
      : `node_modules/bootstrap-icons/icons/${name}.svg`,
  );

function listIcons() {
  const readTable = (file, toSvg) =>
    Object.entries(JSON.parse(read(`styles/icons/${file}`))).map(([name, icon]) => ({
      name,
      svg: toSvg(icon),
    }));
  return [
    ...readTable('package-icons.json', readPackageIcon),
    ...readTable('drawn-icons.json', drawIcon),
  ].map((icon, index) => ({ ...icon, codePoint: firstCodePoint + index }));
}

async function buildFont(icons) {
  const { SVGIcons2SVGFontStream } = await import('svgicons2svgfont');
  const { default: svg2ttf } = await import('svg2ttf');
  const { default: ttf2woff } = await import('ttf2woff');
  const stream = new SVGIcons2SVGFontStream({
    fontName: family,
    fontHeight: 1024,
    // So that an icon stands level with the text beside it.
    descent: 128,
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
  for (const { name, svg: picture, codePoint } of icons) {
    const glyph = Readable.from([picture]);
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
  .map(({ name, codePoint }) => `.${name}::before { content: "\\${codePoint.toString(16)}" / ""; }`)
  .join('\n')}`;

export async function getIconFont() {
  const icons = listIcons();
  return { icons, font: await buildFont(icons) };
}

/** Gives pages the sheet `virtual:icons.css`. */
export const iconFont = () => ({
  name: 'icon-font',
  resolveId: id => (id === sheetName ? `\0${sheetName}` : null),
  async load(id) {
    if (id !== `\0${sheetName}`) return null;
    const { icons, font } = await getIconFont();
    return getSheet(icons, `data:font/woff;base64,${font.toString('base64')}`);
  },
});
