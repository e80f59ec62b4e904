/** The built rendering process with its browser and ffmpeg, without a studio. */
import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import {
  distance,
  ffmpeg,
  makeClip,
  pathWithoutIdling,
  readFrames,
} from 'services/highlighter/clips.fixture';
import {
  exportReel,
  type Reel,
  renderingEntry,
  startExport,
} from 'services/highlighter/rendering/export.fixture';
import type { ExportOptions } from 'services/highlighter/rendering/export-options';
import { planReel, type RenderingOrder } from 'services/highlighter/rendering/plan';
import { renderInProcess } from 'services/highlighter/rendering/rendering-process';
import { type ShaderType, shaderTypes } from 'services/highlighter/rendering/transitions';
import { addVerticalFilterToExportOptions } from 'services/highlighter/rendering/vertical-export';
import { inspectFilm } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { pathWith } from 'test/helpers/path-with';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';

/**
 * Small and fast to encode. Frame counts expected below follow from the 30 frames a second: a clip
 * of 3 seconds gives 90.
 */
const options = { width: 160, height: 90, fps: 30, preset: 'ultrafast' };
const realPath = process.env.PATH;
/**
 * Linux's number for batch scheduling, as text because it is compared with a field cut out of
 * /proc.
 */
const batchPolicy = '3';
/**
 * Repeats the check while it throws, then hands on what it returned. A check that merely returns
 * false would count as passed, so callers use expect inside it.
 */
const patiently = <T>(check: () => T) => vi.waitFor(check, 90_000);

/** Of the tests that run now. Whatever an export starts has it in its environment. */
let temporary: string;

/**
 * A process can end between the listing of /proc and this read, or its files can be closed to this
 * user. Both give an empty text, which matches nothing.
 */
const read = (id: number, file: string) => {
  try {
    return readFileSync(`/proc/${id}/${file}`, 'utf8');
  } catch {
    return '';
  }
};

/** The browser's helpers write over their environment, but name their profile. */
const running = () =>
  readdirSync('/proc')
    .map(Number)
    .filter(id => id && (read(id, 'environ') + read(id, 'cmdline')).includes(temporary))
    .map(id => ({ id, command: read(id, 'cmdline').replaceAll('\0', ' ') }));

/**
 * The random name of the new folder is also the mark by which running() finds the processes of an
 * export, so it must be in the environment before one starts. Stubs of an earlier test are taken
 * back first, or the new PATH would be built on theirs.
 */
function prepare() {
  vi.unstubAllEnvs();
  temporary = mkdtempSync(join(tmpdir(), 'reels-'));
  vi.stubEnv('TMPDIR', temporary);
  vi.stubEnv('TARVO_RENDERING_ENTRY', renderingEntry);
  vi.stubEnv('PATH', pathWithoutIdling(makeFolder()));
  vi.spyOn(console, 'log').mockReturnValue();
}

/**
 * Waits for the processes before it lists the folder, as a living one could still write there. The
 * folder is removed before the last check, so a failure does not leave it behind.
 */
async function expectNoLeftovers() {
  await patiently(() => expect(running()).toEqual([]));
  const left = readdirSync(temporary);
  rmSync(temporary, { recursive: true });
  expect(left).toEqual([]);
}

/**
 * Two of these differ by at least 170 in some channel, so the small shifts of lossy coding cannot
 * turn one into another.
 */
const colours = {
  red: [200, 30, 30],
  blue: [30, 30, 200],
  green: [30, 200, 30],
  yellow: [220, 220, 40],
  black: [0, 0, 0],
};
type Colour = keyof typeof colours;

/**
 * A pixel near none of the colours comes back as its numbers, such as 120,90,30, so that a failed
 * comparison shows what was drawn.
 */
const nameOf = (pixel: number[]) =>
  Object.entries(colours).find(([, colour]) => distance(colour, pixel) < 10)?.[0] ?? `${pixel}`;

/** A clip of one colour with a box of another, coded with that matrix. */
function makePicture(ground: Colour, box: Colour, place: string, matrix: string, size = '160x90') {
  // ffmpeg takes colours as hex digits: red, [200, 30, 30], becomes c81e1e.
  const [under, over] = [ground, box].map(name => Buffer.from(colours[name]).toString('hex'));
  // The box is painted while the picture is still RGB; the conversion to the wanted matrix comes
  // after it, for both colours alike.
  const boxed = `format=rgb24,drawbox=${place}:c=0x${over}:t=fill`;
  const picture = `color=0x${under}:s=${size}:r=30,${boxed},scale=out_color_matrix=${matrix},format=yuv420p`;
  // Tags the file with the matrix that scale used. Without the tag a reader would have to guess
  // how to turn the colours back.
  const more = ['-colorspace', matrix, '-crf', '8'];
  return makeClip(join(makeFolder(), 'clip.mp4'), { seconds: 3, picture, more });
}

async function readChannel(path: string, channel: number) {
  const bytes = await ffmpeg(
    '-i',
    `file:${path}`,
    '-af',
    `pan=mono|c0=c${channel}`,
    '-f',
    'f32le',
    '-',
  );
  // A Buffer may begin anywhere within a larger block of memory. The copy has a buffer of its own
  // from offset 0, which can be read as samples of four bytes.
  return new Float32Array(new Uint8Array(bytes).buffer);
}

/** The seconds at which something begins after a pause. */
function onsets(values: ArrayLike<number>, rate: number, threshold: number) {
  const found: number[] = [];
  let last = Number.NEGATIVE_INFINITY;
  for (let at = 0; at < values.length; at++) {
    if (Math.abs(values[at]) < threshold) continue;
    // A tone passes through zero many times, so a gap of up to a tenth of a second does not end
    // it: 4800 samples of sound, or 3 frames of picture.
    if (at - last > rate / 10) found.push(at / rate);
    last = at;
  }
  return found;
}

// Each of them mostly waits for one program after another.
describe.concurrent('a whole export', { timeout: 300_000 }, () => {
  // These tests run at the same time and share one folder and environment. Leftovers can be judged
  // only after the last of them, when no other export is still at work.
  beforeAll(prepare);
  afterAll(expectNoLeftovers);

  test('each of the ten transitions is drawn the right way up, in the colours of its clips', async ({
    expect,
  }) => {
    const lowerHalf = '0:ih/2:iw:ih/2';
    // The matrices differ, so reading both clips with the same one would shift the colours of one
    // of them.
    const paths = await Promise.all([
      makePicture('red', 'blue', lowerHalf, 'bt709'),
      makePicture('green', 'yellow', lowerHalf, 'smpte170m'),
    ]);
    const halves = [
      ['red', 'blue'],
      ['green', 'yellow'],
    ];
    const overlap = 20;
    // Ten clips of 40 frames each share 20 with the next, and one of 90 comes last: 10 * (40 - 20)
    // + 90 = 290. With two overlaps to a clip, one transition follows another without a pause.
    const clips = [...shaderTypes, 'None'].map((transition, index) => ({
      ...{ sourcePath: paths[index % 2], duration: 3, startTrim: 0, endTrim: 0, hasAudio: false },
      ...{ colourMatrix: 'auto' as const, transition },
      ...(transition === 'None' ? { frames: 90, overlap: 0 } : { frames: 2 * overlap, overlap }),
    }));
    const target = join(makeFolder(), 'reel.mp4');
    await renderInProcess({
      ...{ clips, totalFrames: 290, options, music: null, target },
      ...{ isCancelled: () => false, onProgress() {}, onSoundDone() {} },
    });

    const frames = await readFrames(target, 160, 90);
    // Transition n, counted from 0, begins at frame 20 * (n + 1). The third one at half way is
    // frame 20 * (2 + 1 + 0.5) = 70. Progress has to be a multiple of 0.05 to hit a whole frame.
    const during = (type: ShaderType, progress: number) =>
      frames[overlap * (shaderTypes.indexOf(type) + 1 + progress)];
    const grid = Array.from({ length: 100 }, (_, at) => [(at % 10) / 10, Math.floor(at / 10) / 10]);
    for (const [index, type] of shaderTypes.entries()) {
      // At 0 the outgoing clip must still be whole, hence the check by name. At 0.95 the last step
      // is yet to come, so the coming colours need only be close.
      const ends = [0, 0.95].map(progress => [0.2, 0.8].map(y => during(type, progress)(0.4, y)));
      expect.soft(ends[0].map(nameOf), type).toEqual(halves[index % 2]);
      const coming = halves[(index + 1) % 2].map(name => colours[name as Colour]);
      for (const half of [0, 1])
        expect.soft(distance(ends[1][half], coming[half]), type).toBeLessThan(25);
      // Asks for a point that differs from the first picture and a point that differs from the one
      // after the transition, which is progress 1. A plain cut would equal one of them everywhere.
      const isNeither = (progress: number) =>
        [0, 1].every(end =>
          grid.some(
            ([x, y]) => distance(during(type, progress)(x, y), during(type, end)(x, y)) > 30,
          ),
        );
      expect.soft([0.25, 0.75].some(isNeither), type).toBe(true);
    }
    // What the shaders themselves take for down and sideways.
    const melting = during('DoomScreenTransition', 0.1);
    expect([0.05, 0.5, 0.95].map(y => nameOf(melting(0.5, y)))).toEqual(['red', 'green', 'yellow']);
    const sliding = during('Directional', 0.5);
    expect([0.25, 0.75].map(x => nameOf(sliding(x, 0.2)))).toEqual(['green', 'red']);

    const show = ['-show_entries', 'stream=color_range,color_space,color_transfer,color_primaries'];
    const tags = execFileSync('ffprobe', ['-v', 'error', ...show, '-of', 'csv=p=0', target]);
    expect(`${tags}`).toContain('tv,bt709,bt709,bt709');
  });

  test('picture and sound stay together through 30 clips of mixed rates, in stereo', async () => {
    // Tone and flash both come at second 1 of a source, so they must still coincide in the reel.
    // Where '|0' follows, the right channel is silent.
    const beep = '0.5*sin(2*PI*1000*t)*between(t,1,1.1)';
    const sources = await Promise.all(
      [
        { name: 'mono.mp4', rate: '24', sound: `aevalsrc='${beep}':s=44100` },
        { name: 'left.mkv', rate: '30000/1001', sound: `aevalsrc='${beep}|0':s=48000` },
        { name: 'silent.mov', rate: '25' },
        { name: 'ends early.mp4', rate: '60', sound: `aevalsrc='${beep}|0':s=32000:d=1.2` },
        {
          name: 'begins late.mkv',
          rate: '50',
          sound: `aevalsrc='${beep}|0'`,
          more: ['-af', 'atrim=start=0.7'],
        },
      ].map(({ name, rate, ...rest }) => {
        // Begins a little before 1, so that a frame whose time is rounded to just under a second
        // still flashes.
        const picture = `color=gray:s=64x36:r=${rate},drawbox=c=white:t=fill:enable='between(t,0.999,1.1)'`;
        return makeClip(join(makeFolder(), name), { seconds: 2, picture, ...rest });
      }),
    );
    // Each clip starts 7.1 ms later in its source than the one before, so cuts fall at changing
    // points within a frame and rounding errors could add up. The flash stays inside: the latest
    // start is about 0.506, and the end is at 2 - 0.316 = 1.684.
    const clips: Reel['clips'] = Array.from({ length: 30 }, (_, index) => [
      sources[index % 5],
      0.3 + index * 0.0071,
      0.316,
    ]);
    // Shorter than two transitions, and without any frame; then something to fade out.
    clips.splice(7, 0, [sources[0], 0, 1.9], [sources[1], 1.5, 0.4], [sources[1], 1.5, 1.5]);
    // Each of these shows the 0.8 seconds after the flash, so the number of flashes stays 30.
    clips.push([sources[2], 1.2, 0], [sources[2], 1.2, 0], [sources[2], 1.2, 0]);
    const file = join(makeFolder(), 'reel.mp4');
    const transition = { type: 'fade', duration: 0.25 };
    const { totalFrames = 0, currentFrame } = await exportReel({
      clips,
      file,
      options,
      transition,
    });

    const brightness = (await readFrames(file, 2, 2)).map(at => at(0, 0)[0]);
    const [left, right] = await Promise.all([0, 1].map(channel => readChannel(file, channel)));
    expect([brightness.length, currentFrame]).toEqual([totalFrames, totalFrames]);
    // One frame has 48,000 / 30 = 1600 samples, so the sound may be off from the picture's length
    // by less than a frame.
    expect(Math.abs(left.length / 1600 - totalFrames)).toBeLessThan(1);
    // Grey is 128 and gives 2, half faded gives 1, and nearly black gives 0.
    expect([-38, -21, -5].map(frame => Math.round(brightness.at(frame)! / 64))).toEqual([2, 1, 0]);

    const flashes = onsets(brightness, 30, 200);
    expect(flashes).toHaveLength(30);
    // The third of the five sources has no sound, which leaves 30 - 6 = 24 beeps.
    const withSound = flashes.filter((_, index) => index % 5 !== 2);
    const beeps = onsets(left, 48_000, 0.1);
    expect(beeps).toHaveLength(24);
    const apart = beeps.map((second, index) => Math.abs(second - withSound[index]));
    expect(Math.max(...apart)).toBeLessThan(1 / 30);
    // On the right only the mono source is heard, in 6 of the 30 clips.
    expect(onsets(right, 48_000, 0.1)).toHaveLength(6);
  });

  test('odd paths work, music repeats to the end, and a clip can be the target', async () => {
    const folder = join(makeFolder(), `-a b#%d?'"[ж]:日本`);
    mkdirSync(folder);
    const clip = await makeClip(join(folder, `%03d 'x'.mp4`), { seconds: 2, sound: 'anullsrc' });
    const music = join(folder, 'música?.wav');
    // Half a second long, with sound in its first tenth. Over two clips of 2 seconds it has to
    // begin 8 times, from 0 to 3.5.
    await ffmpeg('-f', 'lavfi', '-i', "aevalsrc='sin(3000*t)*lt(t,0.1)':d=0.5", `file:${music}`);
    // A neighbour named after the clip must survive, and the listing at the end also shows any
    // work file left beside the target.
    writeFileSync(join(folder, `%03d 'x'-audio.flac`), 'mine');
    const before = readdirSync(folder);

    const transition = { type: 'None', duration: 0 };
    // The target is also the source of both clips, so it must stay readable until they have been
    // read.
    await exportReel({ clips: [clip, clip], file: clip, options, transition, music });
    expect(await inspectFilm(clip)).toMatchObject({ codecs: ['h264', 'aac'], frames: 120 });
    const beats = onsets(await readChannel(clip, 0), 48_000, 0.02);
    expect(beats.map(second => Math.round(second * 10) / 10)).toEqual([
      0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5,
    ]);
    expect(readdirSync(folder)).toEqual(before);
  });

  test('an upright reel has the chosen size and rate, and on top the webcam or else the middle', async () => {
    // The green box fills the upper left corner and does not reach the middle, so green on top can
    // come only from the webcam's box.
    const path = await makePicture('blue', 'green', '0:0:160:90', 'bt709', '640x360');
    async function turnUpright(box?: Record<'x1' | 'y1' | 'x2' | 'y2', number>) {
      const upright: ExportOptions = { ...options, width: 320, height: 180, fps: 60 };
      const clip = { path, source: 'AiClip', aiInfo: { metadata: { webcam_coordinates: box } } };
      await addVerticalFilterToExportOptions([clip], [{ sourcePath: path }], upright);
      return upright;
    }
    // The three cases are no box, one that reaches 4 pixels past the left edge, and one without
    // any area, which has to count as none.
    const [plain, withWebcam, withEmptyBox] = await Promise.all(
      [undefined, { x1: -4, y1: 0, x2: 160, y2: 90 }, { x1: 9, y1: 9, x2: 9, y2: 9 }].map(
        turnUpright,
      ),
    );
    expect(withEmptyBox).toEqual(plain);

    async function expectOnTop(top: Colour, upright: ExportOptions) {
      const file = join(makeFolder(), 'reel.mp4');
      await exportReel({ clips: [[path, 0, 1.5]], file, options: upright });
      // Width and height have changed places, and the 1.5 seconds left of the clip give 90 frames
      // at 60 a second.
      expect(await inspectFilm(file)).toMatchObject({ size: [180, 320], rate: 60, frames: 90 });
      const [at] = await readFrames(file, 18, 32);
      expect([at(0.5, 0.05), at(0.5, 0.28), at(0.5, 0.7)].map(nameOf)).toEqual([top, top, 'blue']);
    }
    await Promise.all([expectOnTop('blue', plain), expectOnTop('green', withWebcam)]);
  });

  test('a clip of other proportions gets bars, and a missing folder is made', async () => {
    const clips = [await makePicture('blue', 'green', '0:0:iw:ih/2', 'bt709', '90x160')];
    const file = join(makeFolder(), 'Videos', 'reel.mp4');
    await exportReel({ clips, file, options });
    // Fitted to a height of 90, the clip is about 51 of 160 pixels wide, so 0.1 and 0.9 lie in the
    // bars. Height 0.2 is within the green upper half.
    const [at] = await readFrames(file, 32, 18);
    expect([0.1, 0.5, 0.9].map(x => nameOf(at(x, 0.2)))).toEqual(['black', 'green', 'black']);
  });
});

describe('an export that does not come to its end leaves the target as it was', () => {
  const full = 'The disk is full';
  const general = 'An error occurred while exporting the video';
  const writing = 'An error occurred while writing the video file';
  const cube = { type: 'cube', duration: 0.2 };
  let clip: string;
  let withSound: string;
  let file: string;

  beforeAll(async () => {
    clip = await makeClip(join(makeFolder(), 'clip.mp4'), { seconds: 2 });
    withSound = await makeClip(join(makeFolder(), 'a.mp4'), { seconds: 1, sound: 'sine' });
  });
  beforeEach(() => {
    prepare();
    file = join(makeFolder(), 'reel.mp4');
    writeFileSync(file, 'the last reel');
    vi.spyOn(console, 'error').mockReturnValue();
  });
  // The processes must be gone before the target's folder is read, or a late write could be
  // missed. A partial file beside the target fails the test as much as a changed target.
  afterEach(async () => {
    await expectNoLeftovers();
    expect(readdirSync(dirname(file))).toEqual(['reel.mp4']);
    expect(readFileSync(file, 'utf8')).toBe('the last reel');
  });

  // Puts a shell script in the place of ffmpeg. Calls that a script does not single out must still
  // reach the real program, or the export would not get as far as the tests need.
  const playFfmpeg = (script: string) =>
    vi.stubEnv('PATH', pathWith(makeFolder(), 'ffmpeg', script));

  /** The decoder of a clip that begins after a second never gives a frame. */
  const stall = 'case "$*" in *"-ss 1.0"*rawvideo*) exec sleep 600;; esac';

  /** An export that has drawn one transition, and waits before the next. */
  async function startStalled(transition = cube) {
    playFfmpeg(stall);
    const clips: Reel['clips'] = [clip, clip, [clip, 1, 0]];
    const started = await startExport({ clips, file, options, transition });
    // A clip has 60 frames and a transition of 0.2 seconds takes 6. The first transition is done,
    // but the second needs the stalled third clip: 60 + 60 - 6 - 6 = 108 frames.
    await patiently(() => expect(started.record.currentFrame).toBe(2 * (60 - 6)));
    return started;
  }

  /** The shell that plays ffmpeg may still be at its first lines. */
  async function kill(pattern: RegExp) {
    // Retries until a process matches, since an empty list would kill nothing and leave the export
    // waiting.
    const victims = await patiently(() => {
      const found = running().filter(({ command }) => pattern.test(command));
      expect(found).not.toEqual([]);
      return found;
    });
    for (const { id } of victims) process.kill(id, 'SIGKILL');
  }

  test('after a cancel; until then all its processes had the policy that it asked for', async () => {
    // Idle ones would starve beside other tests. This policy is handed down alike, and gets its share.
    const asBatch = '[ "$1" = --idle ] && shift && exec "$real" --batch "$@"';
    // Goes back to the PATH from before prepare, so that the wrapper passes its calls to the
    // system's own chrt.
    vi.stubEnv('PATH', realPath);
    vi.stubEnv('PATH', pathWith(makeFolder(), 'chrt', asBatch));
    const { record, ended, events } = await startStalled();
    // The name of the command stands in brackets and may hold spaces, so counting starts after it.
    // Index 38 there is field 41 of the line, the scheduling policy. Processes that have just
    // ended give nothing and are filtered out.
    const policies = running().map(({ id }) => read(id, 'stat').split(') ').at(-1)?.split(' ')[38]);
    expect(new Set(policies.filter(Boolean))).toEqual(new Set([batchPolicy]));
    record.cancelRequested = true;
    await ended;
    expect(record).toMatchObject({ exporting: false, exported: false });
    // A cancel is not a failure: it leaves no message and sends no event.
    expect([record.error, events]).toEqual([undefined, []]);
  });

  test.each([
    { victim: 'decoder', pattern: /^sleep/, error: 'An error occurred while reading /' },
    { victim: 'encoder', pattern: /libx264/, error: writing },
    { victim: 'browser', pattern: /^(?!.*--type=).*--headless/, error: general },
    { victim: 'page', pattern: /--type=renderer/, error: general },
    { victim: 'rendering process', pattern: /rendering\/main/, error: general },
  ])('after a killed $victim', async ({ victim, pattern, error }) => {
    // The cube keeps the browser and its page running, which those two cases need in order to find
    // a victim. The decoder and encoder cases use a fade.
    const { ended } = await startStalled(
      victim.endsWith('coder') ? { ...cube, type: 'fade' } : cube,
    );
    await kill(pattern);
    const record = await ended;
    expect(record).toMatchObject({ exporting: false, exported: false });
    expect(record.error).toContain(error);
  });

  /** ffmpeg's last argument is the file that it writes. */
  const fillDisk = (when: string) =>
    `case "$*" in ${when}) for last; do :; done; ln -s /dev/full "\${last#file:}";; esac`;

  // fillDisk links the output's name to /dev/full, where Linux answers each write with "no space
  // left". The failing encoder writes a whole file first, so its exit code alone must be enough to
  // reject the result.
  test.each([
    { name: 'a full disk', script: fillDisk('*libx264*'), kind: 'FrameWriteError', error: full },
    {
      name: 'a full disk for the sound',
      script: fillDisk('*concat.flac'),
      kind: 'AudioMixError',
      error: full,
    },
    {
      name: 'an encoder that fails at its end',
      script: 'case "$*" in *libx264*) "$real" "$@"; exit 1;; esac',
      kind: 'FrameWriteError',
    },
    { name: 'a clip that vanishes', script: 'rm -f "$CLIP"', kind: 'AudioReadError' },
    {
      name: 'a clip that vanishes later',
      script: 'case "$*" in *rawvideo*) rm -f "$CLIP";; esac',
      kind: 'FrameReadError',
    },
  ])('after $name', async ({ script, kind, error = 'An error occurred while' }) => {
    // Some scripts delete the clip they find in CLIP, so each case gets a copy and the shared one
    // stays for the others.
    const own = join(makeFolder(), 'a.mp4');
    copyFileSync(withSound, own);
    vi.stubEnv('CLIP', own);
    playFfmpeg(script);
    const { ended, events } = await startExport({ clips: [own], file, options });
    expect(await ended).toMatchObject({ exporting: false, exported: false });
    expect((await ended).error).toContain(error);
    expect(events).toEqual([{ type: 'ExportError', error: kind }]);
  });

  // In UTF-8 the letter takes two bytes, so the name has 126 * 2 + 4 = 256, one more than the 255
  // that common Linux file systems allow.
  test.each([
    ['a name that is too long', `${'ж'.repeat(126)}.mp4`, 'The name of the file is too long'],
    ['a folder in its place', '.', writing],
  ])('at once for %s', async (_, name, error) => {
    // Any start of ffmpeg would leave this extra file beside the target, where afterEach would
    // find it. So these exports must fail before rendering.
    playFfmpeg(`touch '${file}.rendered'`);
    const { ended } = await startExport({ clips: [clip], file: join(file, '..', name), options });
    expect(await ended).toMatchObject({ exported: false, error: expect.stringContaining(error) });
  });

  // The test itself plays the worker that gives the order. Once the channel closes, the rendering
  // process has to stop by its own doing, although one decoder would sleep for ten minutes.
  test.each(['at once', 'later'])('when the worker is gone %s', async when => {
    playFfmpeg(stall);
    const source = { sourcePath: clip, duration: 2, endTrim: 0, hasAudio: false, frames: 30 };
    const clips = [0, 1].map(startTrim => ({
      ...source,
      startTrim,
      colourMatrix: 'auto' as const,
    }));
    // Without the empty list the child would inherit the Node options of the test runner.
    const child = fork(renderingEntry, { execArgv: [] });
    child.send({
      ...planReel(clips, { type: 'cube', frames: 6 }),
      ...{ options, music: null, output: `${file}.partial` },
      workFolder: join(temporary, 'reel'),
    } satisfies RenderingOrder);
    // Two entries mean that the partial file now lies beside the target, so the break comes in the
    // middle of the work.
    if (when === 'later') await patiently(() => expect(readdirSync(dirname(file))).toHaveLength(2));
    child.disconnect();
    await once(child, 'exit');
  });
});
