import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect } from 'vitest';
import type { PrivateDisplay } from './display';

/** A display as its user meets it: the pixels that it shows, its pointer and its keys. */
export function screenOf({ environment, name }: PrivateDisplay) {
  const run = async (program: string, args: (string | number)[]) => {
    const options = { env: environment, encoding: 'buffer' } as const;
    return (await promisify(execFile)(program, args.map(String), options)).stdout;
  };
  const xprop = async (...args: string[]) => String(await run('xprop', args));
  const xdotool = async (...args: (string | number)[]) => String(await run('xdotool', args)).trim();
  /** As "#rrggbb". */
  const colorAt = async (x: number, y: number) => {
    const pixel = await run('ffmpeg', [
      ...[
        '-probesize',
        32,
        '-f',
        'x11grab',
        '-draw_mouse',
        0,
        '-video_size',
        '2x2',
        '-i',
        `${name}+${x},${y}`,
      ],
      ...['-frames:v', 1, '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'],
    ]);
    return `#${pixel.toString('hex', 0, 3)}`;
  };
  const click = (x: number, y: number, button = 1) => xdotool('mousemove', x, y, 'click', button);
  return {
    xdotool,
    xprop,
    click,
    /** In a window that hasn't got the keys. The window manager gives them to it a moment later. */
    async clickToType(x: number, y: number) {
      const before = await xdotool('getactivewindow');
      await click(x, y);
      await expect.poll(() => xdotool('getactivewindow')).not.toBe(before);
    },
    /** Waits for what is expected of a pixel's colour. */
    at: (x: number, y: number) => expect.poll(() => colorAt(x, y), { timeout: 15_000 }),
  };
}
