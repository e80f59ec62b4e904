import { encode } from 'fast-png';
import { reply, type XServer } from 'util/desktop/x-server';
import type { Area } from 'util/rect';

/** Twice the size in which they are shown, for fine screens. */
const mostWidth = 300;
const mostHeight = 200;
const iconWidth = 40;

const zPixmap = 2;
const allPlanes = 0xffffffff;

/** The server's pixels are blue, green, red and then alpha or a filler. */
function toDataAddress(pixels: Buffer, width: number, height: number, channels: 3 | 4): string {
  const data = new Uint8Array(width * height * channels);
  for (let from = 0, to = 0; to < data.length; from += 4, to += channels) {
    data[to] = pixels[from + 2];
    data[to + 1] = pixels[from + 1];
    data[to + 2] = pixels[from];
    if (channels === 4) data[to + 3] = pixels[from + 3];
  }
  const png = encode({ width, height, channels, data }, { zlib: { level: 1 } });
  return `data:image/png;base64,${Buffer.from(png).toString('base64')}`;
}

/** Of an area of a window. The server scales it, so that only the small picture crosses the socket. */
export async function takeThumbnail(server: XServer, window: number, depth: number, area: Area) {
  const { client, root } = server;
  const render = await server.extension('render');
  const shrink = Math.max(1, area.width / mostWidth, area.height / mostHeight);
  const width = Math.max(1, Math.floor(area.width / shrink));
  const height = Math.max(1, Math.floor(area.height / shrink));
  const [pixmap, source, target] = [client.AllocID(), client.AllocID(), client.AllocID()];
  client.CreatePixmap(pixmap, root, 24, width, height);
  render.CreatePicture(target, pixmap, render.rgb24, {});
  const format = depth === 32 ? render.rgba32 : render.rgb24;
  render.CreatePicture(source, window, format, { subwindowMode: 1 });
  render.SetPictureTransform(source, [shrink, 0, area.x, 0, shrink, area.y, 0, 0, 1]);
  render.SetPictureFilter(source, 'bilinear');
  render.Composite(render.PictOp.Src, source, 0, target, 0, 0, 0, 0, 0, 0, width, height);
  const { data } = await reply<{ data: Buffer }>(done =>
    client.GetImage(zPixmap, pixmap, 0, 0, width, height, allPlanes, done),
  );
  return toDataAddress(data, width, height, 3);
}

/** From the sizes in `_NET_WM_ICON`, each its width, its height and its pixels: the nearest one. */
export function toIcon(property: Buffer): string | undefined {
  const icons: { width: number; height: number; pixels: Buffer }[] = [];
  for (let rest = property; rest.length >= 8; ) {
    const [width, height] = [rest.readUInt32LE(0), rest.readUInt32LE(4)];
    const end = 8 + width * height * 4;
    if (width * height === 0 || end > rest.length) break;
    icons.push({ width, height, pixels: rest.subarray(8, end) });
    rest = rest.subarray(end);
  }
  const [icon] = icons.sort(
    (a, b) => Math.abs(a.width - iconWidth) - Math.abs(b.width - iconWidth),
  );
  return icon && toDataAddress(icon.pixels, icon.width, icon.height, 4);
}
