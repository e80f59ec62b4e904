import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import { decodePicture } from './drawing/decode-picture';
import { sizeOfPictureFile } from './ordinary-file';

test('what has no end, or would never answer, is not read as a picture', async () => {
  const pipe = join(makeFolder(), 'pipe.png');
  execFileSync('mkfifo', [pipe]);
  for (const path of [pipe, '/dev/zero']) {
    await expect(decodePicture(path)).rejects.toThrow('not an ordinary file');
    await expect(sizeOfPictureFile(path)).rejects.toThrow('not an ordinary file');
  }
  await expect(decodePicture('/proc/self/status')).rejects.toThrow('empty');
});
