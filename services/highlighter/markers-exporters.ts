import type { AiHighlight, HighlightedStream } from './models';
import { getVideoFramerateAndFrameCount } from './video-info';

type Stream = Pick<HighlightedStream, 'title' | 'path' | 'highlights'>;

/** Every other type is blue, and the least severe. */
const looks = new Map([
  ['deploy', { severity: 1, colour: 'Blue' }],
  ['elimination', { severity: 2, colour: 'Green' }],
  ['knockout', { severity: 2, colour: 'Green' }],
  ['death', { severity: 3, colour: 'Red' }],
  ['victory', { severity: 4, colour: 'Yellow' }],
  ['defeat', { severity: 5, colour: 'Purple' }],
]);

const colourOf = (type: string) => looks.get(type)?.colour ?? 'Blue';
const severityOf = (type: string) => looks.get(type)?.severity ?? 0;

const bySeverity = ({ input_types }: AiHighlight) =>
  input_types.toSorted((one, other) => severityOf(other) - severityOf(one));

const pad = (value: number, digits = 2) => String(value).padStart(digits, '0');

function toClock(seconds: number, startFromHour = false) {
  const hours = seconds / 3600 + (startFromHour ? 1 : 0);
  return [hours, (seconds / 60) % 60, seconds % 60].map(part => pad(Math.floor(part))).join(':');
}

/** What the recording's frames are numbered by. */
async function countFrames({ path }: Stream) {
  const { framerate } = await getVideoFramerateAndFrameCount(path);
  if (!(framerate >= 0.5)) throw new Error(`${path} has no frame rate`);
  return { framerate, frameAt: (seconds: number) => Math.round(seconds * framerate) };
}

/** An edit decision list with the coloured markers of DaVinci Resolve. */
export async function exportEDL(stream: Stream, exportRange = false, startFromHour = true) {
  const { framerate, frameAt } = await countFrames(stream);
  // Without dropped numbers a second of timecode has 30 frames also at 29.97, and so is no second.
  const base = Math.round(framerate);
  const timecode = (frame: number) =>
    `${toClock(Math.floor(frame / base), startFromHour)}:${pad(frame % base)}`;

  const lines = (stream.highlights ?? []).flatMap((highlight, index) => {
    const marker = (from: number, to: number, types: string[], length: number) => {
      const range = `${timecode(from)} ${timecode(to)}`;
      return [
        `${pad(index + 1, 3)}  001      V     C        ${range} ${range}`,
        ` |C:ResolveColor${colourOf(types[0])} |M:${types.join(' ')} |D:${length}`,
        '',
      ];
    };
    const { start_time: start, end_time: end } = highlight;
    if (exportRange) {
      return marker(frameAt(start), frameAt(end), bySeverity(highlight), frameAt(end - start));
    }
    return highlight.inputs.flatMap(({ type, start_time, end_time }) => {
      const from = frameAt(start_time);
      return marker(from, end_time ? frameAt(end_time) : from + 1, [type], 1);
    });
  });
  return [`TITLE: ${stream.title} Markers`, 'FCM: NON-DROP FRAME', '', ...lines].join('\n');
}

const csvHeader =
  'No.,Timecode In,Timecode Out,Duration,Frame In,Frame Out,Length,Name,Comment,User,Note,Color,Track,Clip Name,Source,Source Start,Source End';

export async function exportCSV(stream: Stream, exportRange = false, startFromHour = false) {
  const { frameAt } = await countFrames(stream);
  const timecode = (seconds: number, frame = '00') => `${toClock(seconds, startFromHour)}:${frame}`;

  const rows = (stream.highlights ?? []).flatMap((highlight, index) => {
    const row = (times: string[], frames: number[], names: string[], type: string) =>
      `${index + 1}.,${times},${frames},${names.join(' ')},,,,${colourOf(type)},V1,,,,`;
    const { start_time: start, end_time: end } = highlight;
    if (exportRange) {
      const types = bySeverity(highlight);
      const times = [timecode(start), timecode(end), `${toClock(end - start)}:00`];
      return row(times, [start, end, end - start].map(frameAt), types, types[0]);
    }
    return highlight.inputs.map(({ type, start_time, end_time }) => {
      const out = end_time ? timecode(end_time) : timecode(start_time, '01');
      const frame = frameAt(start_time);
      const times = [timecode(start_time), out, '00:00:00:01'];
      return row(times, [frame, frame + 1, 1], highlight.input_types, type);
    });
  });
  return [csvHeader, ...rows].join('\n');
}

const toWords = (type: string) => type.charAt(0).toUpperCase() + type.slice(1).replaceAll('_', ' ');

export async function exportYouTubeChapters({ highlights = [] }: Stream) {
  return highlights
    .map(
      ({ start_time, input_types }) =>
        `${toClock(start_time)} ${input_types.map(toWords).join(', ')}`,
    )
    .join('\n');
}

export const markersExporters = { edl: exportEDL, csv: exportCSV, youtube: exportYouTubeChapters };

export type MarkersFormat = keyof typeof markersExporters;
