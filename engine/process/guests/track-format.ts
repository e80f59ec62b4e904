/**
 * Raw pictures and sound between the engine and the connector's page. Each piece begins with four
 * 64-bit floats: the length of its data, two that depend on its kind, and its time of day in ms.
 * A picture is planar 4:2:0 (BT.709, limited range) with its width and height; sound is interleaved
 * stereo floats at 48 kHz.
 */
export const headerBytes = 32;

export type TrackKind = 'audio' | 'video';

export interface PieceHeader {
  length: number;
  width: number;
  height: number;
  epochMs: number;
}

/** With room for its data after the header. New memory is slow, so a `spare` one is used where it fits. */
export function createPiece(start: PieceStart, spare?: ArrayBuffer) {
  const { length, width = 0, height = 0, epochMs = 0 } = start;
  const size = headerBytes + length;
  const piece = spare?.byteLength === size ? spare : new ArrayBuffer(size);
  new Float64Array(piece, 0, 4).set([length, width, height, epochMs]);
  return piece;
}

type PieceStart = Pick<PieceHeader, 'length'> & Partial<PieceHeader>;

export function readHeader({ buffer, byteOffset }: Uint8Array): PieceHeader {
  const view = new DataView(buffer, byteOffset, headerBytes);
  const [length, width, height, epochMs] = [0, 8, 16, 24].map(at => view.getFloat64(at, true));
  return { length, width, height, epochMs };
}
