import { expect, test } from 'vitest';
import { getExportFileFromVideoName, proposeSetting } from './export-settings';

test.each([
  ['30 1080 medium', 720, 'Fast 30 720 fast'],
  ['60 720 slow', 1080, 'Standard 30 1080 medium'],
  ['60 1080 slow', 1080, 'Best 60 1080 slow'],
  ['60 720 slow', 720, 'Custom 60 720 slow'],
  ['30 720 fast', 1440, 'Fast 30 720 fast'],
  ['30 720 medium', undefined, 'Custom 30 720 medium'],
])('after %s, a clip of %s lines gets %s', (last, height, expected) => {
  const [fps, resolution, preset] = last.split(' ');
  const setting = proposeSetting({ fps: +fps, resolution: +resolution, preset }, height);
  expect(Object.values(setting).join(' ')).toBe(expected);
});

test.each([
  ['Round 1: won, or? #2', '/v.1/Output.mp4', '/v.1/Round 1 won or 2.mp4'],
  ['../../x', 'C:\\v\\a.b.mp4', 'C:\\v\\x.mp4'],
  ['Ночь', '/v/.mp4', '/v/Ночь.mp4'],
  ['ж'.repeat(140), '/v/a.mp4', `/v/${'ж'.repeat(125)}.mp4`],
  [`${'ж'.repeat(140)} - highlights`, '/v/a.mp4', `/v/${'ж'.repeat(119)} - highlights.mp4`],
  [`${'👩‍🚀'.repeat(40)} - highlights`, '/v/a.mp4', `/v/${'👩‍🚀'.repeat(21)} - highlights.mp4`],
])('"%s" after %s is saved as %s', (name, lastFile, file) => {
  expect(getExportFileFromVideoName(name, lastFile)).toBe(file);
});
