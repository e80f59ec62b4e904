import { type Packet, pictureTrack } from './packets';

const lengthBytes = 4;
const fillerType = 12;

/** A stream at a constant rate is filled up with units that no decoder reads. No file needs them. */
export function withoutFiller(packet: Packet): Packet {
  if (packet.track !== pictureTrack) return packet;
  const { data } = packet;
  const kept: Buffer[] = [];
  let hasFiller = false;
  for (let at = 0; at + lengthBytes < data.length; ) {
    const end = at + lengthBytes + data.readUInt32BE(at);
    if ((data[at + lengthBytes] & 0x1f) === fillerType) hasFiller = true;
    else kept.push(data.subarray(at, end));
    at = end;
  }
  // A copy: a part of the packet would keep all of it in memory.
  return hasFiller ? { ...packet, data: Buffer.concat(kept) } : packet;
}
