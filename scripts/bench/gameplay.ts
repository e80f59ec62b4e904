/*
 * Compares the cores that the engine needs to record a game with those of a single ffmpeg command
 * doing similar work. The same game window and film serve three runs in turn: the engine, the
 * command, and the engine with a moving web page in its scene. Each run measures cores only after
 * a settling time, then counts in the finished file how many pictures really changed, since cheap
 * work that loses frames would prove nothing.
 */
import { execFile, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { context, input, program, scene } from 'engine/process/pictures/records.fixture';
import { startDisplay } from 'test/helpers/display';
import { endProcess } from 'test/helpers/processes';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';
import { playGame } from './engine/game';
import { allCores, describeCores, measureCores } from './engine/processors';
import { makeClip } from './engine/scene';

/**
 * Also the position in the file at which newPictures starts to count, so that it skips the same
 * settling time.
 */
const settleSeconds = 4;
const seconds = 15;
const bitrate = 6000;
/**
 * The film, halved to 640 by 360, exactly fills the lower right of 1920 by 1080 from here.
 */
const corner = { x: 1280, y: 720 };

/**
 * Encoding is needed because the # of the colours would otherwise end the URL's content and begin
 * a fragment.
 */
const movingPage = `data:text/html,${encodeURIComponent(`
  <style>
    div {
      margin: 100px 200px; width: 400px; height: 400px; border-radius: 60px;
      font: 70px/400px sans-serif; text-align: center; color: white;
      background: linear-gradient(#f60, #60fc); animation: turn 3s linear infinite;
    }
    @keyframes turn { to { rotate: 1turn } }
  </style>
  <div>Thank you</div>`)}`;

async function recordWithEngine(display: string, folder: string, clip: string, withPage: boolean) {
  const engine = new Engine({ DISPLAY: display });
  try {
    await engine.report('ready');
    const sources = [
      input('screen_capture', { capture_source_list: 'monitor:0' }),
      input('ffmpeg_source', { local_file: clip, looping: true }),
      input('browser_source', { url: movingPage, width: 800, height: 600 }),
    ];
    // The browser source exists in both runs; just its visibility differs, so the comparison shows
    // what displaying the page costs.
    const items = [
      { source: 1 },
      { source: 2, ...corner, scaleX: 0.5, scaleY: 0.5 },
      { source: 3, x: 400, y: 100, visible: withPage },
    ];
    engine.apply(
      context(1, 1920, 1080, 60),
      ...sources.map((state, index) => ({ op: 'put-source', handle: index + 1, state }) as const),
      { op: 'put-source', handle: 10, state: scene(items) },
      program(10),
    );
    const finish = await engine.record(folder, bitrate);
    await sleep(settleSeconds * 1000);
    const before = await engine.report('figures');
    const cores = await measureCores(engine.id, seconds);
    const after = await engine.report('figures');
    const late = after.laggedFrames - before.laggedFrames;
    // Late frames are taken out of the skipped ones so that none is named twice: 5 skipped with 2
    // late leaves 3 refused.
    const refused = after.contexts[0].skippedFrames - before.contexts[0].skippedFrames - late;
    const lost = `${late} frames too late to compose, ${refused} to encode`;
    // The recording ends only now, after the second report, so finishing the file is not measured.
    return { cores, lost, screen: await newPictures(await finish()) };
  } finally {
    await engine.close();
  }
}

async function recordWithCommand(display: string, folder: string, clip: string) {
  const file = join(folder, 'command.mkv');
  // Matches the engine's layout: the film at half size in the same corner, above the captured
  // screen.
  const graph = [
    '[0]scale=out_color_matrix=bt709,format=yuv420p[screen]',
    '[1]scale=640:360:flags=bilinear[film]',
    `[screen][film]overlay=${corner.x}:${corner.y}`,
  ];
  // The bitrate is the engine's, and 120 frames at 60 a second give the same two seconds between
  // keyframes. A silent track gives the audio encoder work to do.
  const command = spawn(
    'ffmpeg',
    [
      ...['-v', 'error', '-f', 'x11grab', '-framerate', '60', '-i', display],
      ...['-stream_loop', '-1', '-i', clip, '-f', 'lavfi', '-i', 'anullsrc=r=48000'],
      ...['-filter_complex', graph.join(';'), '-c:v', 'libx264', '-preset', 'veryfast'],
      ...['-b:v', '-maxrate', '-bufsize'].flatMap(option => [option, `${bitrate}k`]),
      ...['-g', '120', '-sc_threshold', '0', '-c:a', 'aac', '-b:a', '160k', file],
    ],
    { stdio: 'ignore' },
  );
  await sleep(settleSeconds * 1000);
  // The command would run on without end, so it is stopped even if the measurement fails, and
  // before its file is read.
  const cores = await measureCores(command.pid!, seconds).finally(() => endProcess(command));
  return { cores, screen: await newPictures(file) };
}

/** A second: those in which the picture's corner differs from the one before by more than noise. */
async function newPictures(file: string): Promise<string> {
  // This square at the top left shows the game alone: the film begins at x = 1280 and the page at
  // x = 400.
  const side = 200;
  // One second less than was measured, to stay within the end of the file.
  const length = seconds - 1;
  // Gray raw video is one byte a pixel, so a picture takes 40,000 bytes, and 14 seconds at 60 a
  // second about 34 MB, well below the buffer's limit. Passthrough keeps ffmpeg from adding or
  // dropping pictures to even out the rate.
  const { stdout } = await promisify(execFile)(
    'ffmpeg',
    [
      ...['-v', 'error', '-ss', `${settleSeconds}`, '-t', `${length}`, '-i', file, '-an'],
      ...['-vf', `crop=${side}:${side}:0:0`, '-fps_mode', 'passthrough'],
      ...['-pix_fmt', 'gray', '-f', 'rawvideo', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 1 << 28 },
  );
  const pixels = side * side;
  // The first picture has none before it to differ from, and counts as new.
  let count = 1;
  for (let start = pixels; start < stdout.length; start += pixels) {
    let changed = 0;
    for (let at = start; at < start + pixels; at++) {
      if (Math.abs(stdout[at] - stdout[at - pixels]) > 40) changed++;
    }
    // More than 400 of the 40,000 pixels must differ by over 40 levels.
    if (changed > pixels / 100) count++;
  }
  return (count / length).toFixed(1);
}

/** Records a game that fills a screen of 1080p, with a film in a corner, and lets `ffmpeg` do the same. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'gameplay-'));
  const clip = makeClip(folder);
  const display = await startDisplay('1920x1080');
  const endGame = await playGame(display.name);
  try {
    // The runs follow one another, since side by side they would compete for the processors.
    const plain = await recordWithEngine(display.name, folder, clip, false);
    const command = await recordWithCommand(display.name, folder, clip);
    const withPage = await recordWithEngine(display.name, folder, clip, true);
    // The page costs its browser processes and the extra work in the engine itself: 0.8 in the
    // browser, with the engine up from 0.9 to 1.1, makes 1.0. A negative difference counts as
    // zero.
    const pageCores =
      (withPage.cores.browser ?? 0) + Math.max(0, withPage.cores.main! - plain.cores.main!);
    return {
      figure: allCores(plain.cores) / allCores(command.cores),
      notes: [
        `${plain.screen} new pictures a second (goal 58); ${plain.lost}; cores: ${describeCores(plain.cores)}`,
        `one ffmpeg command: ${command.screen} new pictures, ${allCores(command.cores).toFixed(2)} cores; the machine has ${availableParallelism()}`,
        `beside a moving page: ${withPage.screen} new pictures a second (goal 58); ${withPage.lost}; the page takes ${pageCores.toFixed(2)} cores`,
      ],
    };
  } finally {
    // The game draws on the display, so it stops first.
    endGame();
    await display.stop();
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'gameplay', goal: 1.15, unit: 'times ffmpeg', run };
