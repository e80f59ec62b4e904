import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { startOutputs } from 'services/streaming/streaming.fixture';
import { makeFolder } from 'test/helpers/folder';
import { expect, test, vi } from 'vitest';
import type { MarkersService } from '.';

async function start() {
  const outputs = await startOutputs();
  const markers = outputs.getService<MarkersService>('MarkersService');
  const folder = makeFolder();
  return {
    ...outputs,
    markers,
    folder,
    markAfter(seconds: number, label: string) {
      vi.advanceTimersByTime(seconds * 1000);
      markers.setMarkerName('MARKER_1', label);
      markers.addMarker('MARKER_1');
    },
    async read(name: string) {
      await markers.flush();
      const bookmarks = await markers.parseCSV(join(folder, `${name}_markers.csv`));
      return bookmarks.map(({ text, starts_at }) => [starts_at / 1000, text]);
    },
  };
}

test('markers of a running recording go into a list that survives any label', async () => {
  const { recording, markAfter, finishFile, folder, read } = await start();
  const odd = 'She said "no", twice\nTimecode In,Timecode Out';
  recording('starting');
  markAfter(1, 'Too early');
  recording('start');
  vi.setSystemTime(Date.now() + 3600_000);
  markAfter(3723, 'Replaced');
  markAfter(0.5, 'Intro');
  markAfter(1, odd);
  recording('stopping');
  markAfter(1, 'Too late');
  recording('stop');
  finishFile(join(folder, 'a.show.mp4'), 3730_000);

  expect(await read('a.show')).toEqual([
    [3723, '"Intro"'],
    [3724, `"${odd}"`],
  ]);
  expect(readFileSync(join(folder, 'a.show_markers.csv'), 'utf8').split('\n', 2)).toEqual([
    'No,Timecode In,Timecode Out,Timecode Length,Frame In,Frame Out,Frame Length,Name,Comment,Color,',
    '1,01:02:03:00,01:02:03:01,,,,0,"","Intro",blue,',
  ]);
});

test('each goes beside the file that holds its moment, and none into the next recording', async () => {
  const { recording, markAfter, finishFile, folder, read } = await start();
  recording('start');
  markAfter(1, 'Of a recording without a file');
  recording('stop start');
  markAfter(5, 'One');
  markAfter(7, 'Two, set before the first file is announced');
  finishFile(join(folder, 'first.mp4'), 10_000);
  markAfter(20, 'Three');
  finishFile(join(folder, 'second.mp4'), 10_000);
  finishFile(join(folder, 'third.mp4'), 10_000);
  markAfter(5, 'Cut off');
  recording('stop');
  finishFile(join(folder, 'last.mp4'), 6000);

  expect(await read('first')).toEqual([[5, '"One"']]);
  expect(await read('second')).toEqual([[2, '"Two, set before the first file is announced"']]);
  expect(await read('last')).toEqual([
    [2, '"Three"'],
    [6, '"Cut off"'],
  ]);
  expect(readdirSync(folder)).toHaveLength(3);
});

test('a list that cannot be written is reported', async () => {
  const { recording, markAfter, markers, folder, notifications } = await start();
  vi.spyOn(console, 'error').mockReturnValue();
  recording('start');
  markAfter(1, 'One');
  await markers.exportCsv(join(folder, 'gone/show.mp4'));
  expect(notifications.getAll().at(0)).toMatchObject({
    type: 'WARNING',
    message: expect.stringContaining('gone/show_markers.csv'),
  });
});
