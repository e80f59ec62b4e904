import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';

/** The system counts a process's time in hundredths of a second. */
const tickMs = 10;

export interface ProcessLoad {
  pid: number;
  /** Of all processors. */
  percent: number;
}

/** How busy some processes keep the machine. */
export class LoadMeter {
  private lastTime = performance.now();
  private last = new Map<number, number>();

  /** Since the last call. A process that has ended is left out. */
  take(pids: number[]): ProcessLoad[] {
    const now = performance.now();
    const available = Math.max(tickMs, now - this.lastTime) * availableParallelism();
    const times = new Map<number, number>();
    for (const pid of pids) {
      const time = processorTime(pid);
      if (time !== null) times.set(pid, time);
    }
    const loads = [...times].map(([pid, time]) => ({
      pid,
      percent: Math.max(0, (100 * (time - (this.last.get(pid) ?? 0))) / available),
    }));
    this.last = times;
    this.lastTime = now;
    return loads;
  }
}

export const sumLoads = (loads: ProcessLoad[]) =>
  Math.min(
    100,
    loads.reduce((sum, { percent }) => sum + percent, 0),
  );

/** Each thread has its own. */
export const childProcesses = (pid: number): number[] =>
  read(() => readdirSync(`/proc/${pid}/task`), []).flatMap(thread =>
    read(() => readFileSync(`/proc/${pid}/task/${thread}/children`, 'utf8'), '')
      .split(' ')
      .filter(Boolean)
      .map(Number),
  );

export const commandOf = (pid: number): string[] =>
  read(() => readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0'), []);

const processorTime = (pid: number): number | null =>
  read(() => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ');
    return (Number(fields[11]) + Number(fields[12])) * tickMs;
  }, null);

/** A thread or a process may just have ended, and other systems have no such files. */
function read<Value>(from: () => Value, missing: Value): Value {
  try {
    return from();
  } catch {
    return missing;
  }
}
