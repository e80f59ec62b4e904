import { vi } from 'vitest';

const isRoot = process.getuid!() === 0;

/** Options of a command that another user starts. Root can play one; everybody else is one for a studio of another. */
export const stranger = isRoot ? { uid: 65534, gid: 65534, cwd: '/' } : {};

export const meetStranger = () => isRoot || vi.spyOn(process, 'getuid').mockReturnValue(1);
