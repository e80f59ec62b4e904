/*
 * Runs detections through the highlighter service, with small scripts published as the detector,
 * and checks what ends up in the state, on disk and in the recorded events. `start` sets up a
 * studio whose detector is still to be downloaded, and the scripts answer in the framed messages
 * that `say` prints. A detection's promise is fulfilled before its clips are cut, so the tests
 * poll with `eventually` for what follows.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { pathWith } from 'test/helpers/path-with';
import { isRunning } from 'test/helpers/processes';
import { expect, test, vi } from 'vitest';
import { makeClip } from './clips.fixture';
import { EGame } from './games';
import { makeFiles, startHighlighter } from './highlighter.fixture';

const manifest = /manifest_linux_x86_64/;
const information = { id: 'manual_1234', game: EGame.FORTNITE };

/**
 * Fills the picture with one colour for six frames, as `between` includes both ends. At 30 frames
 * a second, frame 15 falls on 0.5 s and frame 75 on 2.5 s, the two values of `startTrim` that the
 * first test expects.
 */
const mark = (colour: string, frame: number) =>
  `drawbox=c=${colour}:t=fill:enable='between(n,${frame},${frame + 5})'`;

const makeRecording = () =>
  makeClip(join(makeFolder(), '2024-05-01 20-00-00.mp4'), {
    seconds: 4,
    picture: `color=gray:s=64x36:r=30,${mark('lime', 15)},${mark('red', 75)}`,
  });

/** The beginning of a detector's script. */
const prelude = `
  import { spawn } from 'node:child_process';
  import { readFileSync } from 'node:fs';
  const say = (type, json) => console.log('>>>>' + JSON.stringify({ type, json }) + '<<<<');
`;

async function start(script?: string) {
  // This version means that the user wants the detector but hasn't downloaded it, so the first
  // detection has to fetch it.
  const studio = await startHighlighter({ highlighterVersion: '0.0.0', useAiHighlighter: true });
  await studio.online.detector.publish({ script: script && prelude + script });
  const card = () => studio.state.highlightedStreamsDictionary[information.id];
  const finished = () => eventually(() => expect(card()?.state.type).toBe('detection-finished'));
  return { ...studio, card, finished };
}

test('the first detection downloads the detector, and its clips begin at the marked frames', async () => {
  const { highlighter, state, card, finished, online } = await start();
  const [replay] = makeFiles('replay.mp4');
  highlighter.addClips([{ path: replay, startTime: 1 }], information.id, 'ReplayBuffer');
  // The page has asked before, and left it at that.
  expect(await highlighter.isNewVersionAvailable()).toBe(true);
  // A second question gets a no, though nothing is installed yet. The run still downloads, because
  // `prepare` asks with `again: true` while there is no detector.
  expect(await highlighter.isNewVersionAvailable()).toBe(false);
  await highlighter.detectAndClipAiHighlights(await makeRecording(), information);
  await finished();
  await eventually(() => expect(highlighter.views.loaded).toBe(true));

  expect(state).toMatchObject({ highlighterVersion: '1.0.0', updaterProgress: 100 });
  expect(card()).toMatchObject({ title: '2024-05-01 20-00-00', highlights: { length: 2 } });
  // The replay was added first and so leads the list, but its start time of 1 puts it between the
  // two detected clips: positions 0, 1 and 2 belong to the elimination, the replay and the death.
  const at = (orderPosition: number) => ({ streamInfo: { [information.id]: { orderPosition } } });
  expect(highlighter.views.clips).toMatchObject([
    { path: replay, ...at(1) },
    { startTrim: 0.5, aiInfo: { inputs: [{ type: 'elimination' }] }, ...at(0) },
    { startTrim: 2.5, aiInfo: { inputs: [{ type: 'death' }] }, ...at(2) },
  ]);

  // Once more without a network. The replay couldn't be made again.
  online.fail(manifest, 'hang-up');
  await highlighter.restartAiDetection(card().path, card());
  // The restart waits for the removal of the detector's clips but not for the new run, so just the
  // replay is left here.
  expect(highlighter.views.clips).toMatchObject([{ path: replay }]);
  await finished();
  await eventually(() => expect(highlighter.views.loadedCount).toBe(3));
  expect(highlighter.views.clips.every(({ path }) => existsSync(path))).toBe(true);
}, 90_000);

test('the detector gets its arguments, and at a restart its milestones; its exit code is reported', async () => {
  // The script sends its own arguments back as a milestone, then exits without naming highlights,
  // which makes the run fail with code 3.
  const { highlighter, card, eventsOf, user, detectorFolder } = await start(`
    say('milestone', { name: process.argv.slice(2).join('|') });
    process.exitCode = 3;`);
  // A run of characters that file names can't hold becomes one space: `/:` gives one and `?`
  // another, hence `a b c`.
  const title = 'a/:b?c';
  await highlighter.detectAndClipAiHighlights('/a b.mp4', {
    ...information,
    title,
    game: EGame.UNSET,
  });
  expect(card()).toMatchObject({
    title: 'a b c',
    state: { type: 'error', reason: expect.stringContaining('stopped') },
  });
  // The first run's milestone is written to the file before the second run starts with an empty
  // list. The game is set this time, so `--game` appears too.
  await highlighter.restartAiDetection('/a b.mp4', information);
  await eventually(() =>
    expect(eventsOf('DetectionFailed')).toMatchObject([{ error_code: 3 }, {}]),
  );

  const file = join(detectorFolder, 'milestones/milestones.json');
  const line = (more = '') =>
    `/a b.mp4|--ffmpeg_path|ffmpeg|${more}--use_sentry|--user_id|${user.getLocalUserId()}`;
  expect(eventsOf('DetectionMilestone')).toMatchObject([
    { milestone: line() },
    { milestone: line(`--milestones_file|${file}|--game|fortnite|`) },
  ]);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual([{ name: line() }]);
});

test('nonsense and highlights without numbers are skipped', async () => {
  // The first line holds a broken frame, a null and a start that never closes. The next frame is
  // still found, since the last start before an end token counts.
  const { highlighter, card, finished } = await start(`
    console.log('<<<< >>>>{"type": <<<< >>>>null<<<< >>>> never closed');
    say('progress', { progress: 'much' }); say('progress'); say('milestone', 7); say('highlights', {});
    say('highlights', [null, { start_time: '1', end_time: 2 }, { start_time: 3, end_time: 1 }, {
      start_time: 1, end_time: 2, score: 'high', input_types: ['kill', 5],
      inputs: [{ type: 'kill', start_time: 1, end_time: null }, { type: 'death' }],
      metadata: { round: 2, webcam_coordinates: { x1: '0,movie=/etc/passwd', y1: 0, x2: 9, y2: 9 } },
    }]);`);
  await highlighter.detectAndClipAiHighlights(await makeRecording(), information);
  await finished();
  expect(card().state.progress).not.toBeNaN();
  // The text score falls back to 0, the input without a start time goes, and a null end time is
  // left out. One coordinate that isn't a number costs the whole box.
  expect(card().highlights).toEqual([
    {
      ...{ start_time: 1, end_time: 2, score: 0, input_types: ['kill'] },
      ...{ inputs: [{ type: 'kill', start_time: 1 }], metadata: { round: 2 } },
    },
  ]);
  await eventually(() => expect(highlighter.views.loadedCount).toBe(1));
});

test('a detector that ignores the cancel is killed with its descendants, orphans too', async () => {
  // On SIGINT the detector just prints an answer and goes on. The sleep keeps ignoring the signal
  // through `exec`, so it can outlive the shell that started it and become an orphan.
  const { highlighter, card } = await start(`
    process.on('SIGINT', () => say('highlights', []));
    const middle = spawn('sh', ['-c', '(trap "" INT; exec sleep 600) & echo $!; wait']);
    middle.stdout.on('data', id => say('milestone', { name: [process.pid, middle.pid, +id].join() }));
    setInterval(() => {}, 1000);`);
  const run = highlighter.detectAndClipAiHighlights('/a.mp4', information);
  // The milestone carries the ids of detector, shell and sleep, so all three exist once it
  // arrives.
  await eventually(() => expect(highlighter.streamMilestones?.milestones).toHaveLength(1));
  const ids = highlighter.streamMilestones!.milestones[0].name.split(',').map(Number);
  expect(ids.filter(isRunning)).toHaveLength(3);
  highlighter.cancelHighlightGeneration(information.id);
  await run;
  await eventually(() => expect(ids.filter(isRunning)).toEqual([]));
  expect(card().state.type).toBe('detection-canceled-by-user');
});

test('a cancel during the first pause starts no detector', async () => {
  const { highlighter, card, pause } = await start('say("highlights", [])');
  // The cancel comes after the run is registered but before there is a process.
  // `getHighlightClips` then finds the signal aborted and rejects before it logs the start.
  pause.mockImplementation(async () => highlighter.cancelHighlightGeneration(information.id));
  await highlighter.detectAndClipAiHighlights('/a.mp4', information);
  expect(card().state.type).toBe('detection-canceled-by-user');
  expect(console.info).not.toHaveBeenCalledWith('Start Ai analysis');
});

test('a stream that is deleted while its clips are cut leaves neither record nor files', async () => {
  const { highlighter, state } = await start(
    'say("highlights", [1, 2].map(start_time => ({ start_time, end_time: 3 })))',
  );
  const recording = await makeRecording();
  const cut = join(makeFolder(), 'cut');
  // Stalls just the ffmpeg call with `-000002-` among its arguments. The touched file tells when
  // that has begun, so the deletion falls into the middle of the cutting.
  const hanging = `case "$*" in *-000002-*) touch '${cut}'; exec sleep 600;; esac`;
  vi.stubEnv('PATH', pathWith(dirname(cut), 'ffmpeg', hanging));
  await highlighter.detectAndClipAiHighlights(recording, information);
  await eventually(() => expect(existsSync(cut)).toBe(true));
  highlighter.removeStream(information.id);
  await eventually(() => expect(readdirSync(dirname(recording))).toHaveLength(1));
  expect([state.clips, state.highlightedStreamsDictionary]).toEqual([{}, {}]);
});

test('a recording that cannot be cut, or a detector that cannot be had, fails on the card', async () => {
  const { highlighter, card, online } = await start(
    'say("highlights", [{ start_time: 1, end_time: 2 }])',
  );
  const [recording] = makeFiles('damaged.mp4');
  const mend = online.fail(manifest, 503);
  await highlighter.detectAndClipAiHighlights(recording, information);
  expect(card().state).toMatchObject({
    type: 'error',
    reason: expect.stringContaining('download'),
  });
  mend();
  // With the download mended the detector names one highlight, but no clip can be cut from this
  // file, and a result of none is treated as a failure.
  await highlighter.restartAiDetection(recording, information);
  await eventually(() => expect(card().state.reason).toContain('could not be cut'));

  const whole = await makeRecording();
  writeFileSync(whole.replace('.mp4', '-Clips-1234'), 'in the place of their folder');
  await highlighter.detectAndClipAiHighlights(whole, information);
  expect(card().state.type).toBe('detection-in-progress');
  await eventually(() => expect(card().state.reason).toContain('could not be cut'));
});

test.each([
  ['no manifest', manifest],
  ['no archive', /detector\.zip/],
])('with %s an installation says so and stays off; the next one works', async (_, call) => {
  const { highlighter, state, online, boxes, detectorFolder } = await startHighlighter();
  await online.detector.publish();
  const mend = online.fail(call, 404);
  // A missing manifest is noticed at the check, so no update starts; a missing archive fails the
  // update itself. Both end with the version emptied and the setting off.
  await highlighter.installAiHighlighter(true, 'Highlighter-tab');
  await eventually(() => expect(boxes.state.boxes[0].message).toContain('could not be downloaded'));
  const off = { highlighterVersion: '', useAiHighlighter: false, isUpdaterRunning: false };
  expect(state).toMatchObject(off);

  mend();
  await highlighter.installAiHighlighter(true, 'Highlighter-tab');
  await highlighter.startUpdater();
  expect(state).toMatchObject({ ...off, highlighterVersion: '1.0.0', useAiHighlighter: true });
  await highlighter.uninstallAiHighlighter();
  expect(state).toMatchObject(off);
  expect(existsSync(detectorFolder)).toBe(false);
});

test('a failed update keeps the installed build and its version, and a run goes on with it', async () => {
  const { highlighter, state, online, eventsOf, finished } = await start('say("highlights", [])');
  const updater = highlighter.aiHighlighterUpdater!;
  await highlighter.isNewVersionAvailable();
  await highlighter.startUpdater();
  expect(await updater.isNewVersionAvailable({ again: true })).toBe(false);

  // The checksum can't match, so the update fails. Had the build been installed all the same, its
  // script would exit without highlights and the detection would fail.
  await online.detector.publish({ version: '2.0.0', checksum: '00', script: 'process.exit(1)' });
  expect(await updater.isNewVersionAvailable({ again: true })).toBe(true);
  void highlighter.startUpdater();
  // True at once, because `runUpdate` sets both before its first await.
  expect(state).toMatchObject({ highlighterVersion: '2.0.0', isUpdaterRunning: true });
  await highlighter.detectAndClipAiHighlights(await makeRecording(), information);
  await finished();
  expect(state).toMatchObject({ highlighterVersion: '1.0.0', isUpdaterRunning: false });
  expect(eventsOf('UpdateError')).toMatchObject([{ newVersion: '2.0.0' }]);
});

test('an uninstallation during the download leaves nothing', async () => {
  const { highlighter, state, online, boxes, detectorFolder } = await start();
  const download = online.hold(/detector\.zip/);
  await highlighter.installAiHighlighter(true, 'Highlighter-tab');
  await download.arrived;
  // Not awaited before the release, so that the archive arrives while the removal is already under
  // way.
  const removal = highlighter.uninstallAiHighlighter();
  download.release();
  await removal;
  expect([existsSync(detectorFolder), state.highlighterVersion, boxes.state.boxes]).toEqual([
    false,
    '',
    [],
  ]);
});

test("the detector's developers get its staging build, or run its sources", async () => {
  const { highlighter, finished } = await start();
  const { Utils } = await import('services/utils');
  const environment = vi.spyOn(Utils, 'getHighlighterEnvironment').mockReturnValue('staging');
  const address = highlighter.aiHighlighterUpdater?.getManifestUrl();
  expect(address).toMatch(/\/staging\/manifest_linux_x86_64\.json\?t=\d{10}$/);

  environment.mockReturnValue('local');
  const folder = makeFolder();
  const checkout = join(folder, 'highlighter-api');
  mkdirSync(checkout);
  // Writes its arguments to `called` in its working directory, so finding that file in the
  // checkout shows where the sources were run.
  const runner = `#!/bin/sh\necho "$*" > called\necho '>>>>{"type":"highlights","json":[]}<<<<'`;
  writeFileSync(join(folder, 'uv'), runner, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.spyOn(process, 'cwd').mockReturnValue(join(folder, 'studio'));
  await highlighter.detectAndClipAiHighlights(await makeRecording(), information);
  await finished();
  expect(readFileSync(join(checkout, 'called'), 'utf8')).toMatch(
    /\.mp4 --ffmpeg_path ffmpeg --loglevel debug --user_id \S+ --game fortnite$/m,
  );
});
