import { expect, test } from 'vitest';
import { maxLineBytes, RequestLines } from './request-lines';

test('the lines are the same wherever the chunks end, and the last needs no line feed', () => {
  const lines = ['{"a":"ü}\\"}"}', '{"b":[{}]}', '{"c":"\\\\"}'];
  const bytes = Buffer.from(`${lines[0]}\n\n \n${lines[1]}\n${lines[2]}`);
  for (let cut = 0; cut <= bytes.length; cut++) {
    const reader = new RequestLines();
    const chunks = [bytes.subarray(0, cut), bytes.subarray(cut)];
    expect(chunks.flatMap(chunk => reader.take(chunk))).toEqual(lines);
  }
});

test('the limit is for one line, counted in bytes', () => {
  const reader = new RequestLines();
  const longest = `["${'a'.repeat(maxLineBytes - 4)}"]`;
  const lengths = (text: string) => reader.take(Buffer.from(text)).map(line => line?.length);
  expect(lengths(`${longest}\n${longest}\n["`)).toEqual([maxLineBytes, maxLineBytes]);
  expect(reader.take(Buffer.from('ü'.repeat(maxLineBytes / 2)))).toEqual([null]);
});
