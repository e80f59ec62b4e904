import { mkdir, rm, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { askDisk } from 'util/ask-disk';
import { fitFileName } from 'util/fit-file-name';
import { settlesWithin } from 'util/time';
import { asFile, type FfmpegArguments, startFfmpeg } from './ffmpeg';
import { getVideoCodec, getVideoDuration, getVideoFramerateAndFrameCount } from './video-info';

interface Highlight {
  start_time: number;
  end_time: number;
  inputs: unknown;
  score: number;
  metadata?: unknown;
}

export interface CutClipResult<Found extends Highlight = Highlight> {
  path: string;
  aiClipInfo: Pick<Found, 'inputs' | 'score' | 'metadata'>;
  /** Seconds into the recording. */
  startTime: number;
  endTime: number;
  /** Seconds that the file holds before and after the highlight. */
  startTrim: number;
  endTrim: number;
}

const contextSeconds = 10;
/** In seconds: a rounded time must not lie behind its frame. */
const seekMargin = 0.001;
const longestPath = 250;
const cutLimitMs = 300_000;
const killAfterMs = 2000;

const withoutReserved = (text: string) => text.replace(/[\\/:"*?<>|]+/g, ' ');

/** Never ends in half a character. */
const beginning = (text: string, length: number) =>
  text.slice(0, Math.max(0, length)).replace(/[\ud800-\udbff]$/, '');

function titleForFiles(streamTitle?: string) {
  const title = streamTitle ? withoutReserved(streamTitle) : 'awesome-stream';
  return title.length > 50 ? `${beginning(title, 45)}[...]` : title;
}

/** The times tell the clips apart, so in a long folder it is the title that gives way. */
function clipPath(folder: string, title: string, { start_time, end_time }: Highlight) {
  const [start, end] = [start_time, end_time].map(time => `${time}`.padStart(6, '0'));
  const ending = `-Clip-${start}-${end}.mp4`;
  const room = longestPath - folder.length - 1 - ending.length;
  return join(folder, fitFileName(beginning(title, room), ending));
}

const removeFile = (path: string) =>
  askDisk(dirname(path), () => rm(path, { force: true })).catch(error =>
    console.warn(`Can't remove ${path}:`, error),
  );

async function writeClip(path: string, args: FfmpegArguments, signal?: AbortSignal) {
  await removeFile(path);
  signal?.throwIfAborted();
  const { process, ended } = startFfmpeg([...args, '-y', asFile(path)]);
  // Without a wait: the studio may be ending.
  const giveUp = () => {
    process.kill('SIGKILL');
    void removeFile(path);
  };
  signal?.addEventListener('abort', giveUp);
  try {
    if (await settlesWithin(cutLimitMs, ended)) return;
    console.warn(`FFMPEG process timed out for ${path}`);
    process.kill('SIGTERM');
    if (!(await settlesWithin(killAfterMs, ended))) process.kill('SIGKILL');
    await ended;
  } catch (error) {
    await removeFile(path);
    throw error;
  } finally {
    signal?.removeEventListener('abort', giveUp);
  }
}

/**
 * Cuts each highlight into a file of its own, in a folder beside the recording, and gives them in the
 * order of their starts. One that fails is left out, as are all that aren't whole at the signal.
 */
export async function cutHighlightClips<Found extends Highlight>(
  recording: string,
  highlights: Found[],
  stream: { id: string; title?: string },
  signal?: AbortSignal,
): Promise<CutClipResult<Found>[]> {
  const title = titleForFiles(stream.title);
  const ending = `-Clips-${withoutReserved(stream.id.slice(-4))}`;
  const folder = join(dirname(recording), fitFileName(title, ending));
  try {
    await mkdir(folder).catch(error => {
      if (error.code !== 'EEXIST') throw error;
    });
  } catch (error) {
    console.error('Error creating file directory', error);
    return [];
  }

  highlights.sort((a, b) => a.start_time - b.start_time);
  const duration = await getVideoDuration(recording);
  const codec = await getVideoCodec(recording).catch(error => {
    console.error(`Can't find the codec of ${recording}:`, error);
    return '';
  });
  console.log(`Codec for ${recording}: ${codec}`);
  // A clip begins with a whole frame. At 29.97 a second, trims that ignore it miss the highlight's first.
  const rate = await getVideoFramerateAndFrameCount(recording).then(
    ({ framerate }) => framerate,
    () => 0,
  );
  const toFrame = (time: number) => (rate > 0 ? Math.round(time * rate) / rate : time);

  const began = performance.now();
  const paths = new Set<string>();
  const results: CutClipResult<Found>[] = [];
  for (const highlight of highlights) {
    if (signal?.aborted) break;
    const path = clipPath(folder, title, highlight);
    if (paths.has(path)) {
      console.log('File already exists');
      continue;
    }
    paths.add(path);

    const { start_time: startTime, end_time: endTime, inputs, score, metadata } = highlight;
    const from = toFrame(Math.max(0, startTime - contextSeconds));
    const to = Math.min(duration || Number.POSITIVE_INFINITY, endTime + contextSeconds);
    const args = [
      ...['-ss', Math.max(0, from - seekMargin).toFixed(6), '-to', to.toFixed(6)],
      ...['-i', asFile(recording), '-c:v', codec === 'h264' ? 'copy' : 'libx264'],
      ...['-c:a', 'aac', '-b:a', '192k', '-movflags', 'faststart'],
    ];
    try {
      await writeClip(path, args, signal);
    } catch (error) {
      if (signal?.aborted) break;
      console.error(`Error during FFMPEG execution for ${path}:`, error);
      continue;
    }
    console.log(`Created segment: ${path}`);
    const trims = { startTrim: toFrame(startTime - from), endTrim: Math.max(0, to - endTime) };
    results.push({ path, aiClipInfo: { inputs, score, metadata }, startTime, endTime, ...trims });
  }
  // Only an empty folder goes this way.
  if (signal?.aborted) await rmdir(folder).catch(() => {});
  console.log(`export: ${Math.round(performance.now() - began)} ms`);
  return results;
}
