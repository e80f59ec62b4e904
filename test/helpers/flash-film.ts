import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Half a minute in which each second begins with a white flash and a beep of 1 kHz. */
export async function makeFlashFilm(folder: string): Promise<string> {
  const file = join(folder, 'flashes.mp4');
  await promisify(execFile)('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i'],
    "color=black:s=160x90:r=30:d=30,drawbox=c=white:t=fill:enable='lt(mod(n,30),6)'",
    ...['-f', 'lavfi', '-i', "aevalsrc='0.5*sin(2*PI*1000*t)*lt(mod(t,1),0.2)':s=48000:d=30"],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', file],
  ]);
  return file;
}
