import { expect, test, vi } from 'vitest';
import { exportCSV, exportEDL, exportYouTubeChapters } from './markers-exporters';
import type { AiHighlight } from './models';

// The path of these streams is their frame rate.
vi.mock('./video-info', () => ({
  getVideoFramerateAndFrameCount: async (path: string) => ({ framerate: Number(path) }),
}));

const highlight: AiHighlight = {
  start_time: 65.5,
  end_time: 80.25,
  input_types: ['player_knocked', 'elimination', 'death'],
  inputs: [
    { type: 'elimination', start_time: 65.97, end_time: 0 },
    { type: 'kill', start_time: 70, end_time: 71.5 },
  ],
  score: 1,
  metadata: {},
};
const stream = { title: 'Friday', path: '30', highlights: [highlight] };
const header = 'TITLE: Friday Markers\nFCM: NON-DROP FRAME\n';
const marker = (range: string, comment: string) =>
  `\n001  001      V     C        ${range} ${range}\n |C:ResolveColor${comment}\n`;

test('an EDL has a marker for each highlight, or for each event', async () => {
  expect(await exportEDL(stream, true)).toBe(
    header + marker('01:01:05:15 01:01:20:08', 'Red |M:death elimination player_knocked |D:443'),
  );
  expect(await exportEDL(stream, false, false)).toBe(
    header +
      marker('00:01:05:29 00:01:06:00', 'Green |M:elimination |D:1') +
      marker('00:01:10:00 00:01:11:15', 'Blue |M:kill |D:1'),
  );
  expect(await exportEDL({ ...stream, highlights: undefined })).toBe(header);
  await expect(exportEDL({ ...stream, path: 'none' })).rejects.toThrow('no frame rate');
});

test.each([
  [30, '01:00:00:00'],
  [30_000 / 1001, '00:59:56:12'],
  [60_000 / 1001, '00:59:56:24'],
])('at %d frames a second the frame after an hour is %s', async (rate, timecode) => {
  const highlights = [{ ...highlight, start_time: 3600, end_time: 3601 }];
  const list = await exportEDL({ ...stream, path: String(rate), highlights }, true, false);
  expect(list).toContain(`C        ${timecode} `);
});

test('the table and the chapters', async () => {
  const rowsOf = async (...options: boolean[]) =>
    (await exportCSV(stream, ...options)).split('\n').slice(1);
  expect(await rowsOf(true, true)).toEqual([
    '1.,01:01:05:00,01:01:20:00,00:00:14:00,1965,2408,443,death elimination player_knocked,,,,Red,V1,,,,',
  ]);
  expect(await rowsOf()).toEqual([
    '1.,00:01:05:00,00:01:05:01,00:00:00:01,1979,1980,1,player_knocked elimination death,,,,Green,V1,,,,',
    '1.,00:01:10:00,00:01:11:00,00:00:00:01,2100,2101,1,player_knocked elimination death,,,,Blue,V1,,,,',
  ]);
  expect(await exportYouTubeChapters(stream)).toBe('00:01:05 Player knocked, Elimination, Death');
});
