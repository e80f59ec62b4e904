/*
 * Compares the icon classes found in the code with what the icon fonts offer: the project's own
 * font, opened with fontkit, and the Font Awesome style sheet. The leftovers are compared with an
 * empty array, so a failure lists the offending names.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { create, type Font } from 'fontkit';
import { findInCode, projectFolder } from 'test/helpers/source-files';
import { expect, test } from 'vitest';

interface IconFont {
  icons: { name: string; codePoint: number }[];
  font: Buffer;
}

test('every icon class in the code has a glyph with a shape', async () => {
  const { getIconFont } = await import(join(projectFolder, 'scripts/icon-font.mjs'));
  const { icons, font }: IconFont = await getIconFont();
  const glyphs = create(font) as Font;
  // The negated comparison also catches a width that is not a number, which `<= 0` would let
  // through.
  const blank = icons.filter(icon => !(glyphs.glyphForCodePoint(icon.codePoint).bbox.width > 0));
  expect(blank.map(icon => icon.name)).toEqual([]);

  const known = new Set(['icon-button', 'icon-button--lg', ...icons.map(icon => icon.name)]);
  // The quotes, backticks or spaces around a name must be there but stay out of the match; a name
  // right after `color('` is skipped.
  const used = findInCode(/(?<=['"` ])(?<!color\(')(icon-[a-z\d-]*[a-z\d])(?=['"` ])/g);
  expect(used.length).toBeGreaterThan(0);
  expect(used.filter(({ found }) => !known.has(found))).toEqual([]);
});

test('every class of the icon package in the code exists there', () => {
  const sheet = readFileSync(
    join(projectFolder, 'node_modules/@fortawesome/fontawesome-free/css/all.css'),
    'utf8',
  );
  const known = new Set(sheet.match(/(?<=\.)fa-[a-z\d-]+/g));
  const used = findInCode(/(?<=['"` ])(fa-[a-z\d-]*[a-z\d])(?=['"` ])/g);
  expect(used.filter(({ found }) => !known.has(found))).toEqual([]);
});
