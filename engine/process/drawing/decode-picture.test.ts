import { execFileSync } from 'node:child_process';
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import { decodePicture } from './decode-picture';

test.each(['plain', 'sale %d', '50% [new]*?', '-ü\n'])('a TGA named %j is read', async name => {
  const folder = makeFolder();
  const made = join(folder, 'made.tga');
  const red = ['-f', 'lavfi', '-i', 'color=red:s=8x4', '-frames:v', '1', made];
  execFileSync('ffmpeg', ['-v', 'error', ...red]);
  const file = join(folder, `${name}.tga`);
  renameSync(made, file);
  expect(await decodePicture(file)).toMatchObject({ width: 8, height: 4, opaque: true });
});
