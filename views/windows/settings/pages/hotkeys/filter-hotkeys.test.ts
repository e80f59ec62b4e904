import { expect, test } from 'vitest';
import { searchHotkeys } from './filter-hotkeys';

const longName = 'Show the picture that stands behind everything else during the intermission';
const descriptions = ['Start Recording', 'Push to Talk', longName, 'Işığı aç', '녹화 중지'];
const hotkeys = descriptions.map(description => ({ actionName: '', bindings: [], description }));

test.each([
  { name: 'forgives a slip', text: 'recroding', found: ['Start Recording'] },
  { name: 'finds the end of a long name', text: 'intermission', found: [longName] },
  { name: 'finds all of a source by its name', text: 'Webcam', found: descriptions },
  { name: 'needs no accents', text: 'isigi ac', found: ['Işığı aç'] },
  { name: 'takes no Korean letter for another', text: '정지', found: [] },
  { name: 'can find nothing', text: 'keyframe', found: [] },
])('the search $name', ({ text, found }) => {
  expect(searchHotkeys(hotkeys, text, 'Webcam').map(one => one.description)).toEqual(found);
});
