/**
 * Raw pictures and sound between the engine and the connector's page. Each piece begins with its
 * header as five 64-bit floats. A picture is planar 4:2:0 in the limited range; sound is interleaved
 * stereo floats at 48 kHz.
 */
export const headerBytes = 40;

export type TrackKind = 'audio' | 'video';

export interface PieceHeader {
  length: number;
  width: number;
  height: number;
  epochMs: number;
  /** The picture's standard, in place of BT.709. */
  isBt601: boolean;
}

/** With room for its data after the header. New memory is slow, so a `spare` one is used where it fits. */
export function createPiece(start: PieceStart, spare?: ArrayBuffer) {
  const { length, width = 0, height = 0, epochMs = 0, isBt601 = false } = start;
  const size = headerBytes + length;
  const piece = spare?.byteLength === size ? spare : new ArrayBuffer(size);
  new Float64Array(piece, 0, 5).set([length, width, height, epochMs, Number(isBt601)]);
  return piece;
}

type PieceStart = Pick<PieceHeader, 'length'> & Partial<PieceHeader>;

export function readHeader({ buffer, byteOffset }: Uint8Array): PieceHeader {
  const view = new DataView(buffer, byteOffset, headerBytes);
  const [length, width, height, epochMs] = [0, 8, 16, 24].map(at => view.getFloat64(at, true));
  return { length, width, height, epochMs, isBt601: view.getFloat64(32, true) === 1 };
}
