import { headerBytes, type PieceHeader, readHeader, type TrackKind } from '../track-format';
import { convertColours, to601 } from './colour-matrix';

/** A track that plays what the engine answers under that path, for as long as it does. */
export function trackFromEngine(kind: TrackKind, path: string): MediaStreamTrack {
  const track = new MediaStreamTrackGenerator({ kind });
  const stop = () => track.stop();
  feed(track, path).then(stop, stop);
  return track;
}

async function feed(track: MediaStreamTrackGenerator, path: string) {
  const writer = track.writable.getWriter();
  const reader = (await fetch(path)).body!.getReader({ mode: 'byob' });
  const read = async (length: number) => {
    const { value } = await reader.read(new Uint8Array(length), { min: length });
    if (value?.length !== length) throw new Error('The engine has ended the track');
    return value;
  };
  try {
    while (track.readyState === 'live') {
      const header = readHeader(await read(headerBytes));
      const data = await read(header.length);
      await writer.write(track.kind === 'video' ? toPicture(header, data) : toSound(header, data));
    }
  } finally {
    await reader.cancel();
  }
}

const toTimestamp = (epochMs: number) => Math.round((epochMs - performance.timeOrigin) * 1000);

function toPicture({ width, height, epochMs }: PieceHeader, data: Uint8Array<ArrayBuffer>) {
  convertColours(data, width, height, to601);
  const picture = {
    format: 'I420' as const,
    codedWidth: width,
    codedHeight: height,
    timestamp: toTimestamp(epochMs),
    colorSpace: { matrix: 'smpte170m', primaries: 'bt709', transfer: 'bt709', fullRange: false },
    transfer: [data.buffer],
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
