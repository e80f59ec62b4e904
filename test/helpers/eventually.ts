import { vi } from 'vitest';

/** Waits until the check passes. The machine may have other things to do. */
export const eventually = <T>(check: () => T) => vi.waitFor(check, 15_000);
