import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { formatDuration } from 'services/streaming/durations';
import { importCsvParser } from 'util/heavy-libraries';

export interface Marker {
  /** In ms. */
  time: number;
  label: string;
}

interface Bookmark {
  /** The label between double quotes. */
  text: string;
  /** In ms. */
  starts_at: number;
}

/** The marker list that editing programs import. */
export const tableHeader =
  'No,Timecode In,Timecode Out,Timecode Length,Frame In,Frame Out,Frame Length,Name,Comment,Color,\n';

export function getMarkersPath(recording: string) {
  const { dir, name } = parse(recording);
  return join(dir, `${name}_markers.csv`);
}

export function formatMarkers(markers: Marker[]) {
  const lines = markers.map(({ time, label }, index) => {
    const timecode = formatDuration(time);
    const comment = `"${label.replaceAll('"', '""')}"`;
    return `${index + 1},${timecode}:00,${timecode}:01,,,,0,"",${comment},blue,`;
  });
  return lines.join('\n');
}

/** Lines without a timecode, such as the header, are left out. */
export async function readBookmarks(path: string): Promise<Bookmark[]> {
  const [text, csv] = await Promise.all([readFile(path, 'utf8'), importCsvParser()]);
  const rows = csv.parse(text, { relax_column_count: true, relax_quotes: true, bom: true });
  return rows.flatMap(row => {
    const timecode = /^(\d+):(\d+):(\d+):\d+$/.exec(row[1] ?? '');
    if (!timecode) return [];
    const [hours, minutes, seconds] = timecode.slice(1).map(Number);
    return { text: `"${row[8] ?? ''}"`, starts_at: ((hours * 60 + minutes) * 60 + seconds) * 1000 };
  });
}
