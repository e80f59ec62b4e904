import { readdirSync, readlinkSync, statfsSync } from 'node:fs';
import { eventually } from 'test/helpers/eventually';
import { expect, test } from 'vitest';
import { PacketGroup } from './packet-group';
import type { Packet } from './packets';

const filesInMemory = () =>
  readdirSync('/proc/self/fd').filter(file => {
    try {
      return readlinkSync(`/proc/self/fd/${file}`).startsWith('/dev/shm/tarvo-');
    } catch {
      return false;
    }
  });

/** A container can have less of that memory than a group leaves free. */
const hasRoom = () => {
  const { bavail, bsize } = statfsSync('/dev/shm');
  return bavail * bsize > 2e9;
};

/** The matcher would take seconds for so many bytes. */
const readable = (packets: Packet[]) =>
  packets.map(({ data, ...packet }) => ({ ...packet, data: data.toString('latin1') }));

test('packets whose data has left the process are read as they were, until nobody holds them', async () => {
  const packets = [600_000, 0, 7, 40_000].map((length, index) => {
    const data = Buffer.alloc(length, index + 1);
    return { track: index % 2, time: index, decodeTime: index, key: index === 0, data };
  });
  const group = new PacketGroup(0);
  for (const packet of packets.slice(0, 3)) group.add(packet);
  const early = group.hold();
  group.add(packets[3]);
  await group.moveOut();
  expect(filesInMemory()).toHaveLength(hasRoom() ? 1 : 0);

  const whole = group.hold();
  group.release();
  expect(readable(await early.read())).toEqual(readable(packets.slice(0, 3)));
  early.release();
  expect(readable(await whole.read())).toEqual(readable(packets));
  whole.release();
  await eventually(() => expect(filesInMemory()).toEqual([]));
});
