/** For tests that try what chance gives them: the same numbers from 0 to 1 for the same seed. */
export function randomNumbers(seed: number) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** The same in every run, so that none fails by chance. `SEED=7` tries other numbers. */
export const seed = Number(process.env.SEED ?? 882_328);
