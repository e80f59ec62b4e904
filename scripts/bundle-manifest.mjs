/** Lists the files of the pages and of the worker: the set that an update replaces as a whole. */
import { createHash } from 'node:crypto';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';

/** From what the bundler has written into each folder: older files still lie beside those. */
export function writeBundleManifest(output, { pages, worker }) {
  const { version } = JSON.parse(readFileSync(join(output, '../package.json'), 'utf8'));
  const paths = Object.entries({ pages, worker })
    .flatMap(([folder, files]) => files.map(({ fileName }) => `${folder}/${fileName}`))
    .filter(path => !path.endsWith('.map'))
    .sort();
  const digestOf = path =>
    createHash('sha256')
      .update(readFileSync(join(output, path)))
      .digest('hex');
  const nameOf = chunk => basename(pages.find(({ name, code }) => code && name === chunk).fileName);
  const manifest = {
    version,
    'renderer.js': nameOf('main'),
    'vendors~renderer.js': nameOf('vendors~renderer'),
    files: Object.fromEntries(paths.map(path => [path, digestOf(path)])),
  };
  // A studio may be starting just now.
  const file = join(output, 'manifest.json');
  writeFileSync(`${file}.${process.pid}`, JSON.stringify(manifest, null, 1));
  renameSync(`${file}.${process.pid}`, file);
}
