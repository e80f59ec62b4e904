/** Bytes of a USB descriptor, as the USB and the video class specify them. */
const interfaceDescriptor = 4;
const classDescriptor = 0x24;
const videoClass = 14;
const subclass = { control: 1, streaming: 2 };
/** Kinds of class descriptors in an interface that streams. */
const frameKinds: Record<number, keyof FrameRates | undefined> = { 5: 'raw', 7: 'mjpeg' };
const intervalsInSecond = 10_000_000;

/** Pictures a second that a camera gives unless it is told otherwise, by size such as "1280x720". */
export interface FrameRates {
  raw: Map<string, number>;
  mjpeg: Map<string, number>;
}

/**
 * From all descriptors of a USB device. It can hold several cameras, as for the picture and for
 * infrared: `control` is the number of the interface by which the one is controlled.
 */
export function readFrameRates(descriptors: Buffer, control: number): FrameRates {
  const rates: FrameRates = { raw: new Map(), mjpeg: new Map() };
  let camera = -1;
  let streams = false;
  for (let at = 0, length = 0; at + 2 < descriptors.length; at += length) {
    length = descriptors[at];
    const part = descriptors.subarray(at, at + length);
    if (length < 3 || part.length < length) break;
    if (part[1] === interfaceDescriptor && length >= 9) {
      const isVideo = part[5] === videoClass;
      if (isVideo && part[6] === subclass.control) camera = part[2];
      streams = isVideo && part[6] === subclass.streaming;
    }
    const kind = frameKinds[part[2]];
    if (!streams || camera !== control || part[1] !== classDescriptor || !kind || length < 26) {
      continue;
    }
    const size = `${part.readUInt16LE(5)}x${part.readUInt16LE(7)}`;
    rates[kind].set(size, intervalsInSecond / part.readUInt32LE(21));
  }
  return rates;
}
