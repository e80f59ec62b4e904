import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * The steps that look for a newer program before it starts. Debian's packages bring new versions, so
 * on this system the program starts at once.
 */
export async function runUpdateSteps(start: () => Promise<void>) {
  await start();
}

/** The names under which this build serves the scripts of its pages, for reports of errors. */
export function getBundleNames(pagesFolder: string, names: string[]): Record<string, string> {
  const page = readFileSync(join(pagesFolder, 'index.html'), 'utf8');
  const served = [...page.matchAll(/\/bundles\/([^"]+\.js)"/g)].map(([, file]) => file);
  const fileOf = (name: string) =>
    served.find(file => file.replace(/-[\w-]{8}\.js$/, '.js') === name) ?? name;
  return Object.fromEntries(names.map(name => [name, fileOf(name)]));
}
