import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { childProcesses } from './process-load';

/** What the processes get between being asked to end and being ended. */
const graceTime = 2000;
const lookInterval = 500;

/** Kills those of the last line when its input closes, as it does when this process is killed. */
const guardScript = 'while read line; do ids=$line; done; kill -KILL $ids';

/** With its id this names one process for good. Nothing for one that is gone. */
function startTimeOf(pid: number) {
  try {
    return readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)?.split(' ')[19];
  } catch {
    return undefined;
  }
}

/**
 * A program with its descendants, for one that can't have a process group, since Node gives that only
 * with a session. They are noted while it runs, as the system forgets whose an orphan was. None of
 * them outlasts the program by more than 2 s, nor this process.
 */
export class ProcessTree {
  private static trees = new Set<ProcessTree>();

  /** For the end of this process. The guard alone would miss the youngest descendants. */
  static killAll() {
    for (const tree of ProcessTree.trees) tree.kill();
  }

  private guard = spawn('/bin/sh', ['-c', guardScript], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  });
  private startTimes = new Map<number, string>();
  private watch = setInterval(
    () => this.guard.stdin?.write(`${this.findLiving().join(' ')}\n`),
    lookInterval,
  ).unref();
  private deadline?: ReturnType<typeof setTimeout>;

  constructor(private root: ChildProcess) {
    if (root.pid) this.note(root.pid);
    ProcessTree.trees.add(this);
    for (const part of [this.guard, this.guard.stdin]) {
      part?.on('error', error => console.warn(`Can't watch over a program: ${error.message}`));
    }
    root.once('exit', () => this.killSoon()).once('error', () => this.killSoon());
  }

  stop(signal: NodeJS.Signals) {
    this.send(signal);
    this.killSoon();
  }

  private killSoon() {
    this.deadline ??= setTimeout(() => {
      this.kill();
      // One that was never seen may hold the pipes open.
      setTimeout(() => this.root.stdio.map(stream => stream?.destroy()), graceTime).unref();
    }, graceTime);
  }

  private kill() {
    clearInterval(this.watch);
    ProcessTree.trees.delete(this);
    // Halted, they start no further ones.
    this.send('SIGSTOP');
    this.send('SIGKILL');
    this.guard.kill('SIGKILL');
  }

  private send(signal: NodeJS.Signals) {
    for (const pid of this.findLiving()) {
      try {
        process.kill(pid, signal);
      } catch {
        // It has just ended.
      }
    }
  }

  private findLiving() {
    // What is noted on the way is visited too.
    for (const [pid, startTime] of this.startTimes) {
      if (startTimeOf(pid) !== startTime) this.startTimes.delete(pid);
      else for (const child of childProcesses(pid)) this.note(child);
    }
    return [...this.startTimes.keys()];
  }

  private note(pid: number) {
    const startTime = startTimeOf(pid);
    if (startTime) this.startTimes.set(pid, startTime);
  }
}
