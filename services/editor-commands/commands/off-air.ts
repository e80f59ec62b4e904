/** The ids of the items and sources that commands have hidden or muted, and may show or open again. */
const takenOff = new Set<string>();

/** The user's own new command shows and opens whatever it is given. */
export function allowOnAir(id: string) {
  takenOff.add(id);
}

/** A key has shown or opened it: if it is off again later, that isn't a command's doing. */
export function noteOnAir(id: string) {
  takenOff.delete(id);
}

/**
 * For each step of a command that hides or mutes, or the reverse: answers whether it is off afterwards.
 * What a key has taken off since stays so, however the history is gone through.
 */
export function stepOffAir(id: string, { isOff, off }: { isOff: boolean; off: boolean }): boolean {
  if (!off) return !takenOff.delete(id) && isOff;
  if (!isOff) takenOff.add(id);
  return true;
}
