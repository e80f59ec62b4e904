import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { closeSync, openSync, readSync } from 'node:fs';
import { isAbsolute } from 'node:path';

/** What a program gets between being asked to end and being ended. */
const graceTime = 2000;

/** Those whose id is still their own. */
const running = new WeakSet<ChildProcess>();

/** Throws for a file that the system can't run itself: Node would hand its bytes to the shell. */
export function requireProgram(path: string) {
  const start = Buffer.alloc(4);
  const file = openSync(path, 'r');
  try {
    readSync(file, start, 0, start.length, 0);
  } finally {
    closeSync(file);
  }
  const mark = start.toString('latin1');
  if (mark !== '\x7fELF' && !mark.startsWith('#!'))
    throw new Error(`${path} is no program for this system`);
}

/**
 * In a process group of its own, which ends with the program and with this process, however that ends.
 * `command` is a whole path, or a name on the search path. Without `stdio` the output is discarded.
 */
export function startProgram(
  command: string,
  args: string[],
  options: Pick<SpawnOptions, 'cwd' | 'env' | 'stdio'> = {},
): ChildProcess {
  if (isAbsolute(command)) requireProgram(command);
  const program = spawn(command, args, { stdio: 'ignore', ...options, detached: true });
  program.on('error', error => console.error(`Can't run ${command}: ${error.message}`));
  if (program.pid === undefined) return program;

  // Its input closes when this process is gone.
  const guard = spawn('/bin/sh', ['-c', `read line; kill -KILL -${program.pid}`], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  });
  guard.on('error', error => console.error(`Can't watch over ${command}: ${error.message}`));
  running.add(program);
  program.once('exit', () => {
    signalGroup(program, 'SIGKILL');
    running.delete(program);
    guard.kill('SIGKILL');
  });
  return program;
}

/** With its children; what ignores the signal is killed 2 s later. Resolves when it has ended. */
export async function stopProgram(program: ChildProcess, signal: NodeJS.Signals = 'SIGTERM') {
  if (!running.has(program)) return;
  const ended = new Promise(resolve => program.once('exit', resolve));
  signalGroup(program, signal);
  const timer = setTimeout(() => signalGroup(program, 'SIGKILL'), graceTime);
  await ended;
  clearTimeout(timer);
}

function signalGroup(program: ChildProcess, signal: NodeJS.Signals) {
  try {
    process.kill(-program.pid!, signal);
  } catch {
    // Nobody is left in the group.
  }
}
