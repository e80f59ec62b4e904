import { within } from 'util/time';

/** A step that takes longer than this will never end. */
const stepLimit = 10_000;

/** Carries out a step that others don't depend on: when it fails, the log says so and the rest goes on. */
export async function attempt(name: string, step: () => unknown, limit = stepLimit) {
  try {
    const result = step();
    if (result instanceof Promise) await within(limit, result);
  } catch (error) {
    console.error(`${name} failed:`, error);
  }
}
