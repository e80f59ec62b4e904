import { uptime } from 'node:os';

/** In ms, and only good for a difference: how long the machine has slept, for which `performance.now` stands still. */
export const timeAsleep = () => uptime() * 1000 - performance.now();
