import { type SpawnOptions, spawn } from 'node:child_process';

/** Never `detached`: in a session of its own a process gets an equal share, whatever its priority. */
type IdleOptions = Omit<SpawnOptions, 'detached'>;

/** Unlike `nice`, a browser can't undo this. What the program starts inherits it. */
export const idleCommand = ['chrt', '--idle', '0'];

/**
 * Starts a program that only gets the processors when nobody else wants them, and that is killed when
 * this process ends. The process id is the program's own. One that is missing ends with code 127.
 */
export const spawnIdle = (program: string, args: string[], options: IdleOptions = {}) =>
  spawn('setpriv', ['--pdeathsig', 'KILL', ...idleCommand, program, ...args], options);
