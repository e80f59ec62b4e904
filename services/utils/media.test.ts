import { findInCode } from 'test/helpers/source-files';
import { expect, test } from 'vitest';
import { findShippedMedia } from './media';

test('every media file that the code names ships with the studio', () => {
  const named = findInCode(/['"`]((?:images|sound|source-demos)\/[\w/-]+\.\w+)['"`]/g);
  const asked = findInCode(/\$i\(\s*'([^']+)'/g);
  const demos = findInCode(/demoFilename: '([^']+)'/g).flatMap(({ found, file }) =>
    ['day', 'night'].map(theme => ({ found: `source-demos/${theme}/${found}`, file })),
  );
  expect(demos.length).toBeGreaterThan(0);
  expect([...named, ...asked, ...demos].filter(({ found }) => !findShippedMedia(found))).toEqual(
    [],
  );
});
