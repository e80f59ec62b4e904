/** Before a command: root may read and write everything. */
export const withoutRights =
  process.getuid!() === 0
    ? ['setpriv', '--bounding-set', '-dac_override,-dac_read_search']
    : ['env'];
