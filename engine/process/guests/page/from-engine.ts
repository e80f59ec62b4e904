import { headerBytes, type PieceHeader, readHeader, type TrackKind } from '../track-format';

/**
 * What has piled up on its way is left out. Sent in a burst it would be of no use, and would teach the
 * guest's player to stay behind by as much.
 */
const lateMs = { video: 100, audio: 200 };
/** A machine on which everything is late still sends something. */
const longestGapMs = 250;

/** A track that plays what the engine answers under that path, for as long as it does. */
export function trackFromEngine(kind: TrackKind, path: string): MediaStreamTrack {
  const track = new MediaStreamTrackGenerator({ kind });
  const stop = () => track.stop();
  feed(track, path, lateMs[kind]).then(stop, stop);
  return track;
}

async function feed(track: MediaStreamTrackGenerator, path: string, mostLateMs: number) {
  const writer = track.writable.getWriter();
  const reader = (await fetch(path)).body!.getReader({ mode: 'byob' });
  let memory = new ArrayBuffer(0);
  let lastWritten = 0;
  /** Valid until the next call. */
  const read = async (length: number) => {
    if (memory.byteLength < length) memory = new ArrayBuffer(length);
    const { value } = await reader.read(new Uint8Array(memory, 0, length), { min: length });
    if (value?.length !== length) throw new Error('The engine has ended the track');
    memory = value.buffer;
    return value;
  };
  try {
    while (track.readyState === 'live') {
      const header = readHeader(await read(headerBytes));
      const data = await read(header.length);
      const now = Date.now();
      if (now - header.epochMs > mostLateMs && now - lastWritten < longestGapMs) continue;
      lastWritten = now;
      await writer.write(track.kind === 'video' ? toPicture(header, data) : toSound(header, data));
    }
  } finally {
    await reader.cancel();
  }
}

const toTimestamp = (epochMs: number) => Math.round((epochMs - performance.timeOrigin) * 1000);

function toPicture(header: PieceHeader, data: Uint8Array<ArrayBuffer>) {
  const { width, height, epochMs, isBt601 } = header;
  const matrix = isBt601 ? 'smpte170m' : 'bt709';
  const picture = {
    format: 'I420' as const,
    codedWidth: width,
    codedHeight: height,
    timestamp: toTimestamp(epochMs),
    colorSpace: { matrix, primaries: 'bt709', transfer: 'bt709', fullRange: false },
  } as const;
  return new VideoFrame(data, picture);
}

const toSound = ({ length, epochMs }: PieceHeader, data: Uint8Array<ArrayBuffer>) =>
  new AudioData({
    format: 'f32',
    sampleRate: 48_000,
    numberOfChannels: 2,
    numberOfFrames: length / 8,
    timestamp: toTimestamp(epochMs),
    data,
  });
