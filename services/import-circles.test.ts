import { findInCode } from 'test/helpers/source-files';
import { expect, test } from 'vitest';

/** Types do no harm. */
const importPattern = /^(?:import|export) (?!type )[\w\s{},*]*'services\/([\w-]+)/gm;

const imports = findInCode(importPattern)
  .map(({ file, found }) => ({ room: file.split('/')[0], folder: file.split('/')[1], found }))
  .filter(({ room, folder, found }) => room === 'services' && folder !== found);

const importsOf = (folder: string) =>
  imports.filter(each => each.folder === folder).map(({ found }) => found);

function findReached(folder: string) {
  const reached = new Set(importsOf(folder));
  for (const next of reached) for (const found of importsOf(next)) reached.add(found);
  return reached;
}

// In a circle it hangs on the first import whether a module finds what it needs.
test('services import each other in these circles only; a folder that has left one is taken out', () => {
  const folders = [...new Set(imports.map(({ folder }) => folder))].toSorted();
  const reached = Object.fromEntries(folders.map(folder => [folder, findReached(folder)]));
  const circles = folders.map(one =>
    folders.filter(other => reached[one].has(other) && reached[other].has(one)).join(' '),
  );
  expect([...new Set(circles.filter(Boolean))]).toEqual([
    'api guest-cam media-backup notifications platforms restream settings source-filters sources streaming tallylines',
    'core secrets',
    'scenes selection',
  ]);
});
