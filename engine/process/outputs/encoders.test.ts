import type { RenderingMode } from 'engine/protocol';
import { makeFolder } from 'test/helpers/folder';
import { pathWith } from 'test/helpers/path-with';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Encoders } from './encoders';
import { type Packet, pictureTrack } from './packets';
import { encoder, track } from './requests.fixture';
import { TestSignal, testCanvas } from './signal.fixture';
import type { Needs } from './thread-messages';

test('a stream that ends before its recording gets only its own pictures, and each only the sound until its end', async () => {
  let needs: Needs = { pictures: [], sound: false };
  const encoders = new Encoders(
    changed => {
      needs = changed;
    },
    () => {},
  );
  /** When each picture was composed, and for whom. */
  const composed = new Map<number, RenderingMode>();
  const signal = new TestSignal([testCanvas], {
    wants: () => needs.pictures.length > 0,
    onPicture(picture) {
      const [{ mode }] = needs.pictures;
      composed.set(Math.round(picture.time), mode);
      encoders.writePicture({ ...picture, mode, hold: () => () => {} });
    },
    onSound: block => encoders.writeSound(block),
  });

  const join = (picture: 'stream' | 'recording') => {
    const packets: Packet[] = [];
    let end = () => {};
    const ended = new Promise<void>(resolve => {
      end = resolve;
    });
    const common = {
      context: testCanvas.contextId,
      encoderOf: 'stream',
      video: encoder(),
    } as const;
    const { stop } = encoders.join(
      { ...common, picture, sound: [track] },
      { onStart() {}, onPacket: packet => packets.push(packet), onEnd: end },
    );
    return {
      packets,
      ended,
      /** While the engine stands still. Gives the time. */
      stop() {
        const time = performance.now();
        while (performance.now() < time + 500);
        stop(time);
        return time;
      },
    };
  };

  const stream = join('stream');
  const recording = join('recording');
  // As a collection that is opened while live has it.
  encoders.renderApart(true);
  await expect.poll(() => stream.packets.length).toBeGreaterThan(30);
  const streamEnd = stream.stop();
  await stream.ended;
  await expect.poll(() => needs.pictures[0].mode).toBe('recording');
  const recordingEnd = recording.stop();
  await recording.ended;
  signal.close();

  const pictures = stream.packets.filter(packet => packet.track === pictureTrack);
  const seen = new Set(pictures.map(({ time }) => composed.get(Math.round(time))));
  expect([...seen]).toEqual(['stream']);
  const soundEnd = ({ packets }: typeof stream) =>
    Math.max(...packets.flatMap(packet => (packet.track === pictureTrack ? [] : packet.time)));
  expect(Math.abs(soundEnd(stream) - streamEnd)).toBeLessThan(50);
  expect(Math.abs(soundEnd(recording) - recordingEnd)).toBeLessThan(50);
});

test('a sound track whose bitrate has changed is encoded anew for who joins then', async () => {
  const encoders = new Encoders(
    () => {},
    () => {},
  );
  const signal = new TestSignal([testCanvas], {
    wants: () => true,
    onPicture: picture => encoders.writePicture({ ...picture, hold: () => () => {} }),
    onSound: block => encoders.writeSound(block),
  });
  const join = (bitrate: number) => {
    const sound: Packet[] = [];
    const ended = new Promise(resolve => {
      const picture = 'stream';
      const { contextId: context } = testCanvas;
      const { stop } = encoders.join(
        { context, picture, encoderOf: picture, video: encoder(), sound: [{ ...track, bitrate }] },
        {
          onStart: () => setTimeout(stop, 3000),
          onPacket: packet => packet.track !== pictureTrack && sound.push(packet),
          onEnd: resolve,
        },
      );
    });
    return { sound, ended };
  };
  const outputs = [join(32), join(256)];
  await Promise.all(outputs.map(({ ended }) => ended));
  signal.close();

  const [low, high] = outputs.map(({ sound }) => Math.max(...sound.map(({ data }) => data.length)));
  expect(high).toBeGreaterThan(low * 2);
  const times = outputs[1].sound.map(({ time }) => time);
  expect(new Set(times).size).toBe(times.length);
});

test('an output begins with the present once its encoder has loaded, and nothing has waited for that', async () => {
  vi.stubEnv('PATH', pathWith(makeFolder(), 'ffmpeg', 'sleep 1'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const encoders = new Encoders(
    () => {},
    () => {},
  );
  let held = 0;
  let heldAtStart = 0;
  const signal = new TestSignal([testCanvas], {
    wants: () => true,
    onPicture(picture) {
      const hold = () => {
        held++;
        return () => void held--;
      };
      encoders.writePicture({ ...picture, hold });
    },
    onSound: block => encoders.writeSound(block),
  });
  const askedAt = performance.now();
  const { contextId: context } = testCanvas;
  const packets: Packet[] = [];
  let startedAt = 0;
  const names = { picture: 'stream', encoderOf: 'stream' } as const;
  const request = { ...names, context, video: encoder(), sound: [track] };
  const stoppedBefore = { onStart: vi.fn(), onPacket: vi.fn(), onEnd: vi.fn() };
  await new Promise(resolve => {
    const { stop } = encoders.join(request, {
      onStart(time) {
        startedAt = time;
        heldAtStart = held;
        setTimeout(stop, 1000);
      },
      onPacket: packet => packets.push(packet),
      onEnd: resolve,
    });
    encoders.join(request, stoppedBefore).stop();
  });
  signal.close();

  expect(startedAt - askedAt).toBeGreaterThan(900);
  expect(heldAtStart).toBeLessThan(5);
  expect(encoders.skippedFrames.get(context) ?? 0).toBe(0);
  for (const isPicture of [true, false]) {
    const first = packets.find(packet => (packet.track === pictureTrack) === isPicture)!;
    expect(Math.abs(first.time - startedAt)).toBeLessThan(30);
  }
  expect(stoppedBefore.onStart).not.toHaveBeenCalled();
  expect(stoppedBefore.onPacket).not.toHaveBeenCalled();
  expect(stoppedBefore.onEnd.mock.calls).toEqual([[null]]);
});
