// Stands in for the program that finds highlights. A moment is marked by frames that are all one colour.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseArgs } from 'node:util';

const text = { type: 'string' };
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    ffmpeg_path: text,
    milestones_file: text,
    game: text,
    user_id: text,
    use_sentry: { type: 'boolean' },
  },
});
if (positionals.length !== 1 || !values.ffmpeg_path || !values.user_id) process.exit(2);

/** By whether red, green and blue are on. */
const marks = { '010': 'elimination', 100: 'death', 110: 'victory' };
/**
 * A value above 200 counts as 1, one below 60 as 0, and one in between as a question mark that no
 * key holds. So 250, 240, 10 gives 110, a victory, while a grey of 128 gives undefined, an
 * unmarked frame.
 */
const markOf = colour =>
  marks[[...colour].map(value => (value > 200 ? '1' : value < 60 ? '0' : '?')).join('')];

const say = (type, json) => console.log(`>>>>${JSON.stringify({ type, json })}<<<<`);

async function readFrames() {
  // Each frame shrinks to 2 by 2 pixels of 3 bytes, so 12 bytes on stdout, while showinfo writes
  // its time to stderr.
  const ffmpeg = spawn(values.ffmpeg_path, [
    ...['-nostdin', '-nostats', '-i', `file:${positionals[0]}`, '-an', '-fps_mode', 'passthrough'],
    ...['-vf', 'scale=2:2:flags=area,format=rgb24,showinfo', '-f', 'rawvideo', '-'],
  ]);
  // Both pipes are drained while ffmpeg runs, since it would stall on a full one and not close.
  const [pictures, log, [code]] = await Promise.all([
    ffmpeg.stdout.toArray(),
    ffmpeg.stderr.toArray(),
    once(ffmpeg, 'close'),
  ]);
  if (code !== 0) throw new Error(log.join(''));
  const bytes = Buffer.concat(pictures);
  // Log lines and pictures are paired by position: the colour of the third frame starts at byte
  // 24.
  return [...log.join('').matchAll(/ n: *\d+ .*?pts_time:(\S+)/g)].map(([, time], index) => ({
    time: Number(time),
    type: markOf(bytes.subarray(index * 12, index * 12 + 3)),
  }));
}

console.log('Looking for marked frames');
say('progress', { progress: 0 });
const frames = await readFrames();
say('milestone', { name: 'decoded', frames: frames.length });

/**
 * Of a run of frames with one mark the first stays. The same mark after an unmarked frame is a new
 * moment.
 */
const moments = frames.filter(({ type }, index) => type && type !== frames[index - 1]?.type);
for (const progress of [25, 50, 75, 100]) {
  say('progress', { progress });
  // Long enough for somebody to see it.
  await sleep(200);
}
// A moment lasts one second, or less at the end of the video. Moments 0 and 1 make round 1, and
// moment 2 begins round 2.
say(
  'highlights',
  moments.map(({ time, type }, index) => ({
    start_time: time,
    end_time: Math.min(time + 1, frames.at(-1).time),
    inputs: [{ type, start_time: time }],
    input_types: [type],
    score: type === 'victory' ? 1 : 0.5,
    metadata: { round: Math.floor(index / 2) + 1 },
  })),
);
