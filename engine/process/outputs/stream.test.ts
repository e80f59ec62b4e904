import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import type { StreamStart } from 'engine/protocol';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { startSlowLink } from 'test/stand-ins/slow-link';
import { sleep } from 'util/time';
import { timeAsleep } from 'util/time-asleep';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { encoder, recordingTo, replaysTo, streamTo } from './requests.fixture';
import { defaultLimits } from './rtmp/publisher';
import { inspect, missingPictures, testCanvas } from './signal.fixture';
import { TestStudio } from './studio.fixture';

vi.mock('util/time-asleep', () => ({ timeAsleep: vi.fn(() => 0) }));

const impatient = { ...defaultLimits, silenceMs: 6500 };
const start = (request: StreamStart) => ({ op: 'start-output', start: request }) as const;
const stop = (force = false, stream: StreamStart['stream'] = 'horizontal') =>
  ({ op: 'stop-output', output: 'stream', stream, force }) as const;

const live = ['starting', 'activate', 'start'];
const ended = ['stopping', 'deactivate', 'stop'];

let server: RtmpServer;
beforeAll(async () => {
  server = await RtmpServer.start();
});
afterAll(() => server.close());

/** Waits for so many seconds in a row in which nothing is dropped: on a busy machine the server can stall. */
const sendsWhole = (studio: TestStudio, seconds: number, canvas = testCanvas) =>
  vi.waitFor(async () => {
    const { droppedFrames } = studio.outputs.figures();
    await studio.encodes(seconds, canvas);
    expect(studio.outputs.figures().droppedFrames).toBe(droppedFrames);
  }, 40_000);

describe.concurrent('a stream', () => {
  test('reaches the server whole, with sound and picture together', async () => {
    const studio = new TestStudio();
    const key = randomUUID();
    studio.apply(start(streamTo(server.address, { key })));
    await studio.until('default', 'start');
    const commands = execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' });
    await sendsWhole(studio, 3);
    await eventually(() => expect(studio.outputs.figures().bandwidth).toBeGreaterThan(0));
    const { droppedFrames } = studio.outputs.figures();
    studio.apply(stop());
    await studio.until('default', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual([...live, ...ended]);
    expect(commands).not.toContain(key);
    const media = await inspect((await server.recordings(key))[0]);
    expect(media.codecs).toEqual(['h264', 'aac']);
    expect(media.frames).toBeGreaterThan(80);
    const leftOut = studio.skippedPictures + droppedFrames;
    expect(missingPictures(media.counts)).toBeLessThanOrEqual(leftOut);
    expect(media.soundOffsets.length).toBeGreaterThan(0);
    for (const offset of media.soundOffsets) expect(Math.abs(offset)).toBeLessThan(40);
  });

  test('keeps its rate in a calm scene, while files of the same encoder stay small', async () => {
    const studio = new TestStudio();
    const folder = makeFolder();
    studio.apply(
      { op: 'start-output', start: recordingTo(folder, { encoderOf: 'stream' }) },
      { op: 'start-output', start: { ...replaysTo(folder, 20), encoderOf: 'stream' } },
    );
    await studio.until('recording', 'start');
    studio.apply(start(streamTo(server.address, { key: 'calm' })));
    await studio.until('default', 'start');
    await sendsWhole(studio, 5);
    studio.apply({ op: 'save-replay' });
    await studio.close();

    const kilobits = (file: string) => (statSync(file).size * 8) / 1000;
    const [streamed] = await server.recordings('calm');
    // Pictures that were left out take their share of the rate along.
    const seconds = (await inspect(streamed)).frames / testCanvas.frameRate;
    expect(kilobits(streamed) / seconds).toBeGreaterThan(900);
    for (const [file] of [studio.files('recording'), studio.files('replay-buffer')]) {
      expect((kilobits(file) * 1000) / (await inspect(file)).durationMs).toBeLessThan(300);
    }
  });

  test.each([
    { name: 'half', bitrate: 4000, carries: 2000 },
    { name: 'a tenth', bitrate: 12_000, carries: 1200 },
  ])(
    'over a link of $name of its rate drops pictures and stays live',
    async ({ bitrate, carries }) => {
      const link = await startSlowLink(server.port, carries);
      const studio = new TestStudio(undefined, { limits: impatient });
      const video = { ...encoder(), bitrate };
      studio.apply(
        start(streamTo(`rtmp://127.0.0.1:${link.port}/live`, { key: randomUUID(), video })),
      );
      await studio.until('default', 'start');
      const shares: number[] = [];
      const isSettled = () => {
        const { bandwidth, droppedPercentage } = studio.outputs.figures();
        // longer than a silent server is waited for
        expect(shares.push(bandwidth / carries)).toBeGreaterThan(12);
        expect(droppedPercentage).toBeGreaterThan(20);
        const share = shares.slice(-6).reduce((sum, each) => sum + each) / 6;
        expect(share).toBeGreaterThan(0.5);
        expect(share).toBeLessThan(1.4);
      };
      await vi.waitFor(isSettled, { timeout: 40_000, interval: 1000 });
      const signals = studio.of('default');
      studio.apply(stop(true));
      await studio.close();
      link.close();

      expect(signals).toEqual(live);
    },
  );

  test('runs beside a second one, which its failure does not disturb', async () => {
    const tall = { contextId: 2, width: 180, height: 320, frameRate: 30 };
    const studio = new TestStudio([testCanvas, tall]);
    const refused = streamTo(server.closedAddress, { key: 'unwanted' });
    const second = { stream: 'vertical', context: 2, video: encoder(tall), key: 'tall' } as const;
    studio.apply(start(streamTo(server.address, second)), start(refused));
    await studio.until('default', 'stop');
    await studio.until('vertical', 'start');
    await sendsWhole(studio, 2, tall);
    const { droppedFrames } = studio.outputs.figures();
    studio.apply(stop(false, 'vertical'));
    await studio.until('vertical', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual(['starting', 'stop -3']);
    expect(studio.of('vertical')).toEqual([...live, ...ended]);
    const media = await inspect((await server.recordings('tall'))[0]);
    expect([media.width, media.height]).toEqual([180, 320]);
    const leftOut = studio.skippedPictures + droppedFrames;
    expect(missingPictures(media.counts)).toBeLessThanOrEqual(leftOut);
  });

  test('with a delay begins and ends by so much later', async () => {
    const studio = new TestStudio();
    studio.apply(start(streamTo(server.address, { key: 'late', delaySeconds: 2 })));
    const starting = await studio.until('default', 'starting');
    const started = await studio.until('default', 'start');
    await sendsWhole(studio, 1);
    studio.apply(stop());
    const stopping = await studio.until('default', 'stopping');
    const stopped = await studio.until('default', 'stop');
    await studio.close();

    expect(started.at - starting.at).toBeGreaterThan(2000);
    expect(stopped.at - stopping.at).toBeGreaterThan(1800);
    expect(studio.of('default')).toEqual([...live, ...ended]);
    const media = await inspect((await server.recordings('late'))[0]);
    expect(media.durationMs).toBeGreaterThan(3300);
  });

  test.each([
    { name: 'a closed port', target: 'rtmp://127.0.0.1:1/live', code: -2 },
    { name: 'another protocol', target: 'http://127.0.0.1/live', code: -1 },
    { name: 'no address', target: '', code: -1 },
  ])('to $name stops with $code', async ({ target, code }) => {
    const studio = new TestStudio();
    studio.apply(start(streamTo(target)));
    const { info } = await studio.until('default', 'stop');
    // an idle output has nothing to say
    studio.apply(stop(true), stop(false), stop(true, 'vertical'));
    await studio.close();
    expect(studio.of('default')).toEqual(['starting', `stop ${code}`]);
    expect(info.error).not.toBe('');
    expect(info.error).not.toContain('secret-key');
  });
});

describe('when the server', () => {
  test.each(['disappears', 'freezes'])('%s, the stream comes back with it', async what => {
    const own = await RtmpServer.start();
    const studio = new TestStudio(undefined, { limits: impatient });
    studio.apply(start(streamTo(own.address, { key: 'back' })));
    await studio.until('default', 'start');
    // long enough for the server to have answered once
    await sleep(1500);
    if (what === 'freezes') own.freeze();
    else await own.kill();
    await studio.until('default', 'reconnect');
    if (what === 'freezes') own.thaw();
    else await own.run();
    await studio.until('default', 'reconnect_success');
    await sendsWhole(studio, 2);
    studio.apply(stop());
    await studio.until('default', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual([...live, 'reconnect', 'reconnect_success', ...ended]);
    expect(studio.log[0]).toMatch(
      what === 'freezes' ? /no longer answers/ : /closed|ended|ECONNRESET|EPIPE/,
    );
    const after = await inspect((await own.recordings('back')).at(-1)!);
    await own.close();
    expect(after.frames).toBeGreaterThan(30);
    for (const offset of after.soundOffsets) expect(Math.abs(offset)).toBeLessThan(40);
  });

  test('stays away, the stream gives up, and can be stopped before', async () => {
    const own = await RtmpServer.start();
    const studio = new TestStudio();
    const reconnect = { enabled: true, retryDelaySeconds: 0.1, maxRetries: 3 };
    studio.apply(start(streamTo(own.address, { reconnect })));
    studio.apply(start(streamTo(own.address, { key: 'patient', stream: 'vertical' })));
    await studio.until('default', 'start');
    await studio.until('vertical', 'start');
    await own.close();
    await studio.until('default', 'stop');
    studio.apply(stop(false, 'vertical'));
    await studio.until('vertical', 'stop');
    await studio.close();
    expect(studio.of('default')).toEqual([...live, 'reconnect', 'stop -5']);
    expect(studio.of('vertical')).toEqual([...live, 'reconnect', ...ended]);
  });

  test.each([
    { what: 'a moment', hours: 0, end: ['reconnect_success', ...ended] },
    { what: 'a night', hours: 8, end: ['stop -5'] },
    { what: 'the night after', hours: 8, wasLost: true, end: ['stop -5'] },
  ])('is lost while the computer sleeps for $what, nobody wakes up on air', async row => {
    const own = await RtmpServer.start();
    const studio = new TestStudio();
    const reconnect = { enabled: true, retryDelaySeconds: row.wasLost ? 3 : 0.2, maxRetries: 25 };
    studio.apply(start(streamTo(own.address, { reconnect })));
    await studio.until('default', 'start');
    const fallAsleep = () => vi.mocked(timeAsleep).mockReturnValueOnce(row.hours * 3600_000);
    if (!row.wasLost) fallAsleep();
    await own.kill();
    await own.run();
    if (row.wasLost) {
      // Its next attempt is the first after the sleep, and succeeds.
      await studio.until('default', 'reconnect');
      fallAsleep();
    }
    await studio.until('default', row.end[0].split(' ')[0]);
    studio.apply(stop());
    await studio.until('default', 'stop');
    await studio.close();
    await own.close();
    expect(studio.of('default')).toEqual([...live, 'reconnect', ...row.end]);
  });

  test('is reached only after a night of sleep, the start is over', async () => {
    const studio = new TestStudio();
    studio.apply(start(streamTo(server.address)));
    vi.mocked(timeAsleep).mockReturnValueOnce(8 * 3600_000);
    await studio.until('default', 'stop');
    await studio.close();
    expect(studio.of('default')).toEqual(['starting', 'stop -5']);
  });

  test('never answers, starting ends in time or at once when it is forced', async () => {
    const own = await RtmpServer.start();
    own.freeze();
    const studio = new TestStudio(undefined, { limits: { ...defaultLimits, connectMs: 1500 } });
    studio.apply(start(streamTo(own.address)));
    await studio.until('default', 'stop');
    studio.apply(start(streamTo(own.address)));
    await sleep(100);
    studio.apply(stop(true));
    expect(studio.of('default')).toEqual(['starting', 'stop -2', 'starting', 'stop']);
    await studio.close();
    await own.close();
  });
});
