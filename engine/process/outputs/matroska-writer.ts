/**
 * Writes Matroska as a stream: raw pictures and sound for an encoder, encoded packets for a file.
 * Every block lies in a cluster of its own, so that its time is exact and nothing waits.
 */

interface PictureTrack {
  kind: 'picture';
  width: number;
  height: number;
  frameRate: number;
  /** H.264 with this decoder configuration; without it raw planar 4:2:0. */
  h264?: Buffer;
}

interface SoundTrack {
  kind: 'sound';
  name?: string;
  /** AAC with this decoder configuration; without it float samples. */
  aac?: Buffer;
}

export type Track = PictureTrack | SoundTrack;

/** Block times count in steps of 10 microseconds: finer than a sample at 48 kHz. */
const ticksPerMillisecond = 100;
const unknownSize = Buffer.from('01ffffffffffffff', 'hex');

const bigEndian = (value: number) => {
  const bytes: number[] = [];
  for (let rest = value; rest > 0; rest = Math.floor(rest / 256)) bytes.unshift(rest % 256);
  return Buffer.from(bytes);
};

const sizeOf = (length: number) => {
  const size = Buffer.alloc(8);
  size.writeBigUInt64BE(BigInt(length) | (1n << 56n));
  return size;
};

const element = (id: number, ...content: Buffer[]) => {
  const body = Buffer.concat(content);
  return Buffer.concat([bigEndian(id), sizeOf(body.length), body]);
};

const integer = (id: number, value: number) => {
  const body = Buffer.alloc(8);
  body.writeBigUInt64BE(BigInt(Math.round(value)));
  return element(id, body);
};

const float = (id: number, value: number) => {
  const body = Buffer.alloc(8);
  body.writeDoubleBE(value);
  return element(id, body);
};

const text = (id: number, value: string) => element(id, Buffer.from(value));

const pictureEntry = (track: PictureTrack) => [
  integer(0x83, 1),
  text(0x86, track.h264 ? 'V_MPEG4/ISO/AVC' : 'V_UNCOMPRESSED'),
  ...(track.h264 ? [element(0x63a2, track.h264)] : []),
  integer(0x23e383, 1e9 / track.frameRate),
  element(
    0xe0,
    integer(0xb0, track.width),
    integer(0xba, track.height),
    ...(track.h264 ? [] : [text(0x2eb524, 'I420')]),
    // BT.709 for matrix, transfer and primaries; limited range
    element(0x55b0, integer(0x55b1, 1), integer(0x55b9, 1), integer(0x55ba, 1), integer(0x55bb, 1)),
  ),
];

const soundEntry = (track: SoundTrack) => [
  integer(0x83, 2),
  text(0x86, track.aac ? 'A_AAC' : 'A_PCM/FLOAT/IEEE'),
  ...(track.aac ? [element(0x63a2, track.aac)] : []),
  ...(track.name ? [text(0x536e, track.name)] : []),
  element(0xe1, float(0xb5, 48_000), integer(0x9f, 2), ...(track.aac ? [] : [integer(0x6264, 32)])),
];

/** Tracks are numbered from 1 in the order of the list. */
export function matroskaHeader(tracks: Track[]): Buffer {
  const entries = tracks.map((track, index) =>
    element(
      0xae,
      integer(0xd7, index + 1),
      integer(0x73c5, index + 1),
      integer(0x9c, 0),
      // The one to play unless the user chooses. Of an mp4 or mov, some players play all that are marked so.
      integer(0x88, tracks.findIndex(({ kind }) => kind === track.kind) === index ? 1 : 0),
      ...(track.kind === 'picture' ? pictureEntry(track) : soundEntry(track)),
    ),
  );

  return Buffer.concat([
    element(
      0x1a45dfa3,
      integer(0x4286, 1),
      integer(0x42f7, 1),
      integer(0x42f2, 4),
      integer(0x42f3, 8),
      text(0x4282, 'matroska'),
      integer(0x4287, 4),
      integer(0x4285, 2),
    ),
    bigEndian(0x18538067),
    unknownSize,
    element(
      0x1549a966,
      integer(0x2ad7b1, 1e6 / ticksPerMillisecond),
      text(0x4d80, 'engine'),
      text(0x5741, 'engine'),
    ),
    element(0x1654ae6b, ...entries),
  ]);
}

/** Readers pass over it. */
export const padding = (length: number): Buffer => element(0xec, Buffer.alloc(length));

/** What stands before the `length` bytes of a block. `time` is in milliseconds from the start. */
export function blockHeader(track: number, time: number, length: number, key = true): Buffer {
  const timestamp = integer(0xe7, time * ticksPerMillisecond);
  const block = Buffer.from([0x80 | track, 0, 0, key ? 0x80 : 0]);
  return Buffer.concat([
    bigEndian(0x1f43b675),
    sizeOf(timestamp.length + 1 + 8 + block.length + length),
    timestamp,
    Buffer.from([0xa3]),
    sizeOf(block.length + length),
    block,
  ]);
}
