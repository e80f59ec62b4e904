import { constants, getPriority, setPriority } from 'node:os';

/** Such work then gets a tenth of a processor that it shares with the engine. */
const stepsBehind = 10;

/**
 * Lets the rest of the engine go first: a page may lose frames and a large picture may take long, but
 * neither must cost another source a frame. Without an id it is the calling thread; on Linux each has
 * a priority of its own.
 */
export function giveWay(processId = 0) {
  try {
    setPriority(processId, Math.min(constants.priority.PRIORITY_LOW, getPriority() + stepsBehind));
  } catch {
    // It has ended already.
  }
}
