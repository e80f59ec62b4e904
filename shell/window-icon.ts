import type { BrowserPage } from 'util/browser-pipe';

/** The largest first. One of 256 would be too much for a request to the X server. */
const sizes = [128, 64, 48, 32, 24, 16];

/** `_NET_WM_ICON` takes each size as width, height and pixels from alpha to blue. */
const drawIcon = `(async () => {
  const address = document.querySelector('link[rel=icon]')?.href;
  if (!address) return null;
  const image = new Image();
  image.src = address;
  await image.decode();
  await new Promise(requestIdleCallback);
  return ${JSON.stringify(sizes)}.flatMap(size => {
    const context = new OffscreenCanvas(size, size).getContext('2d');
    context.drawImage(image, 0, 0, size, size);
    const { data } = context.getImageData(0, 0, size, size);
    const pixels = Array.from({ length: size * size }, (_, index) => {
      const [red, green, blue, alpha] = data.subarray(index * 4);
      return ((alpha << 24) | (red << 16) | (green << 8) | blue) >>> 0;
    });
    return [size, size, ...pixels];
  });
})()`;

/** Waits for the page to load. The browser itself gives windows the smallest size alone. */
export function onIcon(page: BrowserPage, use: (icon: number[]) => void) {
  const stop = page.on('Page.loadEventFired', async () => {
    stop();
    const icon = await page.evaluate<number[] | null>(drawIcon).catch(() => null);
    if (icon) use(icon);
  });
}
