import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** One frame of one colour, as a picture or a film. */
export async function paint(path: string, color: string, size: string) {
  const input = ['-f', 'lavfi', '-i', `color=${color}:size=${size}:rate=1`];
  await promisify(execFile)('ffmpeg', ['-v', 'error', ...input, '-frames:v', '1', path]);
  return path;
}
