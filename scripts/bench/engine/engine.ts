import { type ChildProcess, fork } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Change, Report } from 'engine/protocol';

const root = join(import.meta.dirname, '../../..');
const ticksASecond = 100;

/** The built engine process, driven as the binding does it. */
export class Engine {
  readonly secret = 'benchmark';
  private readonly process: ChildProcess;
  private listeners = new Set<(report: Report) => void>();

  constructor() {
    this.process = fork(join(root, 'dist/engine/main.js'), { serialization: 'json' });
    this.process.on('message', (report: Report) => {
      for (const listener of this.listeners) listener(report);
      if (report.report === 'log' && report.level !== 'info') console.error(report.message);
    });
    this.process.send({ secret: this.secret, userDataFolder: '/nowhere' });
  }

  get id(): number {
    return this.process.pid!;
  }

  apply(...changes: Change[]) {
    this.process.send(changes);
  }

  /** The next report that the test accepts. */
  report<Name extends Report['report']>(
    name: Name,
    isRight: (report: Extract<Report, { report: Name }>) => boolean = () => true,
  ): Promise<Extract<Report, { report: Name }>> {
    return new Promise(resolve => {
      const listener = (report: Report) => {
        if (report.report !== name) return;
        const named = report as Extract<Report, { report: Name }>;
        if (!isRight(named)) return;
        this.listeners.delete(listener);
        resolve(named);
      };
      this.listeners.add(listener);
    });
  }

  /** Seconds of processor time so far, by command; '' is the engine itself. */
  processorTimes(): Map<string, number> {
    // each thread has children of its own
    const threads = readdirSync(`/proc/${this.id}/task`);
    const children = threads.flatMap(thread =>
      readFileSync(`/proc/${this.id}/task/${thread}/children`, 'utf8').split(' '),
    );
    const times = new Map([['', processorTime(this.id)]]);
    for (const id of children.filter(Boolean)) {
      const command = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ');
      times.set(command, processorTime(Number(id)));
    }
    return times;
  }

  async close() {
    const ended = new Promise(resolve => this.process.once('exit', resolve));
    this.process.disconnect();
    await ended;
  }
}

function processorTime(id: number): number {
  const fields = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ').at(-1)!.split(' ');
  return (Number(fields[11]) + Number(fields[12])) / ticksASecond;
}
