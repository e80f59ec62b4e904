/** Tracks count from 0 in the code and from 1 for the user. */
export const allTracks = [0, 1, 2, 3, 4, 5];

const knownBits = 2 ** allTracks.length - 1;

export const hasTrack = (mask: number, track: number) => ((mask >> track) & 1) === 1;

/** A new source has more bits set than there are tracks; they are dropped. */
export const withTrack = (mask: number, track: number, isOn: boolean) =>
  (isOn ? mask | (1 << track) : mask & ~(1 << track)) & knownBits;
