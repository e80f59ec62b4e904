import { expect, test } from 'vitest';
import { drawText, type TextStyle } from './text';

const style: TextStyle = {
  ...{ face: 'DejaVu Sans Mono', fontFile: '', size: 20, bold: false, italic: false },
  ...{ colour: 0xffffffff, extent: null },
};

test('a word that is wider than the box fills line after line, however long it is', async () => {
  const line = 'W'.repeat(11);
  const { width, height } = (await drawText(line, style))!;
  const inBox = { ...style, extent: { width: width + 1, height: 3 * height } };
  const broken = await drawText('W'.repeat(20_000), inBox);
  const written = await drawText([line, line, line].join('\n'), inBox);
  expect(Buffer.compare(broken!.pixels, written!.pixels)).toBe(0);
});
