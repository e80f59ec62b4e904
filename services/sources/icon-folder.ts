import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { askDisk, statUserFile } from 'util/ask-disk';

/** What both an image source and a page can show. */
const pictureName = /\.(png|jpe?g|gif|bmp|webp)$/i;

const isFile = (path: string) =>
  statUserFile(path).then(
    entry => entry.isFile(),
    () => false, // a link that leads nowhere
  );

/** The paths of the folder's pictures, by name: "2.png" comes before "10.png". */
export async function listIcons(folder: string): Promise<string[]> {
  const paths = (await askDisk(folder, () => readdir(folder)))
    .filter(name => pictureName.test(name))
    .sort(new Intl.Collator('en', { numeric: true }).compare)
    .map(name => join(folder, name));
  const areFiles = await Promise.all(paths.map(isFile));
  return paths.filter((_, index) => areFiles[index]);
}
