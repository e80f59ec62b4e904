import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';

/** The system counts a process's time in hundredths of a second. */
const tickMs = 10;

/** How busy this process and the commands that it runs keep the machine. */
export class LoadMeter {
  private lastTime = performance.now();
  private last = new Map<string, number>();

  /** Percent of all processors since the last call. */
  take(): number {
    const now = performance.now();
    const times = new Map<string, number>();
    for (const id of ['self', ...childProcesses()]) {
      const time = processorTime(id);
      if (time !== null) times.set(id, time);
    }
    let spent = 0;
    for (const [id, time] of times) spent += time - (this.last.get(id) ?? 0);
    const percent = (100 * spent) / (now - this.lastTime) / availableParallelism();
    this.last = times;
    this.lastTime = now;
    return Math.max(0, Math.min(100, percent));
  }
}

/** Each thread has its own. */
const childProcesses = (): string[] =>
  read(() => readdirSync('/proc/self/task'), []).flatMap(thread =>
    read(() => readFileSync(`/proc/self/task/${thread}/children`, 'utf8'), '')
      .split(' ')
      .filter(Boolean),
  );

const processorTime = (id: string): number | null =>
  read(() => {
    const fields = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ').at(-1)!.split(' ');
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
