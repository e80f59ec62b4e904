import { expect, test } from 'vitest';
import { listCollections } from './list-collections';

const long = 'Everything that we need for the long charity weekend, with the podcast';
const entries = [
  { name: 'Podcast', modified: '2026-01-05T10:00:00.000Z' },
  { name: long, modified: '2026-03-01T10:00:00.000Z' },
  { name: 'Racing', modified: '2026-02-01T10:00:00.000Z' },
  { name: 'Bağış', modified: '2025-12-01T10:00:00.000Z' },
];

test.each([
  ['', [long, 'Racing', 'Podcast', 'Bağış']],
  ['podcast', ['Podcast', long]],
  ['raxing', ['Racing']],
  ['bagis', ['Bağış']],
  ['zzz', []],
])('searching "%s"', (search, names) => {
  expect(listCollections(entries, search).map(({ name }) => name)).toEqual(names);
});
