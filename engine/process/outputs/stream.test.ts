import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import type { StreamStart } from 'engine/protocol';
import { makeFolder } from 'test/helpers/folder';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { startSlowLink } from 'test/stand-ins/slow-link';
import { sleep } from 'util/time';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { encoder, recordingTo, replaysTo, streamTo } from './requests.fixture';
import { defaultLimits } from './rtmp/publisher';
import { inspect, missingPictures, testCanvas } from './signal.fixture';
import { TestStudio } from './studio.fixture';

vi.setConfig({ testTimeout: 30_000 });

const impatient = { connectMs: 1500, settleMs: 300, silenceMs: 1500 };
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

describe.concurrent('a stream', () => {
  test('reaches the server whole, with sound and picture together', async () => {
    const studio = new TestStudio();
    const key = randomUUID();
    studio.apply(start(streamTo(server.address, { key })));
    await studio.until('default', 'start');
    await sleep(2000);
    studio.outputs.figures();
    await sleep(1000);
    const commands = execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' });
    const figures = studio.outputs.figures();
    studio.apply(stop());
    await studio.until('default', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual([...live, ...ended]);
    expect(commands).not.toContain(key);
    expect(figures).toMatchObject({ droppedFrames: 0, droppedPercentage: 0 });
    expect(figures.bandwidth).toBeGreaterThan(0);
    const media = await inspect((await server.recordings(key))[0]);
    expect(media.codecs).toEqual(['h264', 'aac']);
    expect(media.frames).toBeGreaterThan(80);
    expect(missingPictures(media.counts)).toBeLessThanOrEqual(studio.skippedPictures);
    expect(media.soundOffsets.length).toBeGreaterThan(1);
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
    await sleep(5000);
    studio.apply({ op: 'save-replay' });
    await studio.close();

    const kilobits = async (file: string) =>
      (statSync(file).size * 8) / (await inspect(file)).durationMs;
    expect(await kilobits((await server.recordings('calm'))[0])).toBeGreaterThan(900);
    expect(await kilobits(studio.files('recording')[0])).toBeLessThan(300);
    expect(await kilobits(studio.files('replay-buffer')[0])).toBeLessThan(300);
  });

  test.each([
    { name: 'half', bitrate: 4000, carries: 2000 },
    { name: 'a tenth', bitrate: 12_000, carries: 1200 },
  ])(
    'over a link of $name of its rate drops pictures and stays live',
    async ({ bitrate, carries }) => {
      const link = await startSlowLink(server.port, carries);
      const studio = new TestStudio(undefined, { limits: { ...defaultLimits, silenceMs: 4000 } });
      const video = { ...encoder(), bitrate };
      studio.apply(
        start(streamTo(`rtmp://127.0.0.1:${link.port}/live`, { key: randomUUID(), video })),
      );
      await studio.until('default', 'start');
      const readings = [];
      for (let second = 0; second < 10; second++) {
        await sleep(1000);
        readings.push(studio.outputs.figures());
      }
      const signals = studio.of('default');
      studio.apply(stop(true));
      await studio.close();
      link.close();

      expect(signals).toEqual(live);
      expect(readings.at(-1)!.droppedPercentage).toBeGreaterThan(20);
      const bandwidth = readings.slice(4).reduce((sum, { bandwidth }) => sum + bandwidth, 0) / 6;
      expect(bandwidth / carries).toBeGreaterThan(0.5);
      expect(bandwidth / carries).toBeLessThan(1.4);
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
    await sleep(2000);
    studio.apply(stop(false, 'vertical'));
    await studio.until('vertical', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual(['starting', 'stop -3']);
    expect(studio.of('vertical')).toEqual([...live, ...ended]);
    const media = await inspect((await server.recordings('tall'))[0]);
    expect([media.width, media.height]).toEqual([180, 320]);
    expect(missingPictures(media.counts)).toBeLessThanOrEqual(studio.skippedPictures);
  });

  test('with a delay begins and ends by so much later', async () => {
    const studio = new TestStudio();
    studio.apply(start(streamTo(server.address, { key: 'late', delaySeconds: 2 })));
    const starting = await studio.until('default', 'starting');
    const started = await studio.until('default', 'start');
    await sleep(1000);
    studio.apply(stop());
    const stopping = await studio.until('default', 'stopping');
    const stopped = await studio.until('default', 'stop');
    await studio.close();

    expect(started.at - starting.at).toBeGreaterThan(2000);
    expect(stopped.at - stopping.at).toBeGreaterThan(1800);
    expect(studio.of('default')).toEqual([...live, ...ended]);
    const media = await inspect((await server.recordings('late'))[0]);
    expect(media.frames).toBeGreaterThan(100);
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
    await sleep(1500);
    studio.apply(stop());
    await studio.until('default', 'stop');
    await studio.close();

    expect(studio.of('default')).toEqual([...live, 'reconnect', 'reconnect_success', ...ended]);
    const after = await inspect((await own.recordings('back')).at(-1)!);
    await own.close();
    expect(after.frames).toBeGreaterThan(30);
    for (const offset of after.soundOffsets) expect(Math.abs(offset)).toBeLessThan(40);
  });

  test('stays away, the stream gives up, and can be stopped before', async () => {
    const own = await RtmpServer.start();
    const studio = new TestStudio(undefined, { limits: impatient });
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

  test('never answers, starting ends in time or at once when it is forced', async () => {
    const own = await RtmpServer.start();
    own.freeze();
    const studio = new TestStudio(undefined, { limits: impatient });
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
