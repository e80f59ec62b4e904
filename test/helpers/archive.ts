/*
 * Writes the archive to a file, unpacks it into a second folder and reads the result back as UTF-8
 * text, keyed by relative path.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { extractZip } from 'util/extract-zip';
import { makeFolder } from './folder';

/** The texts in a zip archive, by their names. */
export async function readArchive(archive: Buffer): Promise<Record<string, string>> {
  const file = join(makeFolder(), 'archive.zip');
  const dir = makeFolder();
  writeFileSync(file, archive);
  await extractZip(file, { dir });
  // The recursive listing has folders too, which cannot be read as text.
  const paths = readdirSync(dir, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name));
  return Object.fromEntries(paths.map(path => [relative(dir, path), readFileSync(path, 'utf8')]));
}
