import { lstatSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import type { ZipFile } from 'yazl';
import { importArchiver, importExtractZip } from './heavy-libraries';

/** `forge` changes the bytes of the archive, for what no honest writer makes. */
async function pack(fill: (zip: ZipFile) => void, forge = (bytes: string) => bytes) {
  const zip = new (await importArchiver()).ZipFile();
  fill(zip);
  zip.end();
  const folder = makeFolder();
  const path = join(folder, 'archive.zip');
  writeFileSync(path, forge((await buffer(zip.outputStream)).toString('latin1')), 'latin1');
  const dir = join(folder, 'unpacked');
  return { folder, dir, extract: async () => (await importExtractZip())(path, { dir }) };
}

test('files and folders are unpacked, and a link becomes a plain file', async () => {
  const { dir, extract } = await pack(zip => {
    zip.addBuffer(Buffer.from('text'), 'deep/inside/file.txt');
    zip.addEmptyDirectory('empty');
    zip.addBuffer(Buffer.from('/etc'), 'link', { mode: 0o120777 });
  });
  await extract();
  expect(readFileSync(join(dir, 'deep/inside/file.txt'), 'utf8')).toBe('text');
  expect(lstatSync(join(dir, 'empty')).isDirectory()).toBe(true);
  expect(lstatSync(join(dir, 'link')).isFile()).toBe(true);
});

test.each([
  { fault: 'a name that leads outside', from: 'up/outside', to: '../outside', error: '../outside' },
  { fault: 'a repeated name', from: 'up/outside', to: 'first/file', error: 'twice' },
  { fault: 'changed content', from: 'plain text', to: 'other text', error: 'damaged' },
])('an archive with $fault is refused, and leaves nothing', async ({ from, to, error }) => {
  const { folder, extract } = await pack(
    zip => {
      zip.addBuffer(Buffer.from('good'), 'first/file');
      zip.addBuffer(Buffer.from('plain text'), 'up/outside', { compress: false });
    },
    bytes => bytes.replaceAll(from, to),
  );
  await expect(extract()).rejects.toThrow(error);
  expect(readdirSync(folder)).toEqual(['archive.zip']);
});
