/*
 * Checks that a search ignores capitals and accents and still gives places in the original text,
 * also where plain text and original differ in length.
 */
import { expect, test } from 'vitest';
import { findMatches } from './page-text';

test.each([
  { text: 'Log In, log out', searched: 'LOG', found: ['Log', 'log'] },
  { text: 'Arka plan: İçe Aktar', searched: 'içe aktar', found: ['İçe Aktar'] },
  { text: 'IŞIK', searched: 'ışık', found: ['IŞIK'] },
  { text: '🎬 Paramètres vidéo', searched: 'parametres v', found: ['Paramètres v'] },
  { text: 'Cafe\u0301s', searched: 'café', found: ['Cafe\u0301'] },
  { text: 'Głośność', searched: 'glosnosc', found: ['Głośność'] },
  { text: '録画の設定', searched: '設定', found: ['設定'] },
  { text: 'パス、バス', searched: 'バス', found: ['バス'] },
  { text: '하나, 한국', searched: '하', found: ['하'] },
  { text: 'Laden…', searched: 'n.', found: ['n…'] },
  { text: '1.5 (x264)', searched: '.5 (', found: ['.5 ('] },
  { text: 'Any', searched: '', found: [] },
])('"$searched" is found in "$text"', ({ text, searched, found }) => {
  // Slices of the original are compared, so wrong offsets show up: "n." has to give "n…", since
  // the ellipsis counts as three plain characters but is taken whole.
  const matches = findMatches(text, searched);
  expect(matches.map(({ start, end }) => text.slice(start, end))).toEqual(found);
});
