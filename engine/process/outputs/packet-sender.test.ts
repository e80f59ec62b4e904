import { expect, test } from 'vitest';
import { PacketSender } from './packet-sender';
import { encoder, track } from './requests.fixture';
import { messageType } from './rtmp/chunks';
import type { RtmpPublisher } from './rtmp/publisher';

const mp4a = '6d703461';

test.each([
  { name: 'none', vod: undefined, sent: ['af00c1', 'af01d1'] },
  { name: 'another', vod: 2, sent: ['af00c1', `9500${mp4a}01c2`, 'af01d1', `9501${mp4a}01d2`] },
  { name: 'the same', vod: 1, sent: ['af00c1', `9500${mp4a}01c1`, 'af01d1', `9501${mp4a}01d1`] },
])('sound on the wire when the VOD track is $name', ({ vod, sent }) => {
  const sound: string[] = [];
  const publisher = {
    waitingMs: 0,
    sendMetadata() {},
    send(type: number, _time: number, ...parts: Buffer[]) {
      if (type === messageType.sound) sound.push(Buffer.concat(parts).toString('hex'));
    },
  } as unknown as RtmpPublisher;
  // The encoder is shared with a recording of three tracks.
  const tracks = [0, 1, 2, 3];
  const configurations = new Map(tracks.map(track => [track, Buffer.from([0xc0 + track])]));
  const sender = new PacketSender(
    publisher,
    () => ({ width: 2, height: 2, frameRate: 30, configurations }),
    { video: encoder(), audio: track, vodAudio: vod ? { ...track, track: vod } : undefined },
  );
  for (const track of tracks) {
    sender.send({ track, time: 0, decodeTime: 0, key: true, data: Buffer.from([0xd0 + track]) });
  }
  expect(sound).toEqual(sent);
});
