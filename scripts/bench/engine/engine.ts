/*
 * Forks the built engine and talks to it over the JSON message channel of the child process.
 * Changes go out in batches, and reports come back to whichever listeners are waiting at that
 * moment. Callers wait for the ready report, apply changes or record, and finally close, which
 * also removes the engine's own data folder.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { encoder, recordingTo, track } from 'engine/process/outputs/requests.fixture';
import type { Change, ChangeBatch, Report } from 'engine/protocol';
import { systemTime } from 'util/system-time';

const root = join(import.meta.dirname, '../../..');

/** The built engine process, driven as the binding does it. */
export class Engine {
  readonly secret = 'benchmark';
  private readonly process: ChildProcess;
  /**
   * One entry for each report call still waiting; it takes itself out when its report arrives.
   */
  private listeners = new Set<(report: Report) => void>();
  private readonly folder = mkdtempSync(join(tmpdir(), 'engine-'));

  constructor(environment: NodeJS.ProcessEnv = {}) {
    this.process = fork(join(root, 'dist/engine/main.js'), {
      serialization: 'json',
      // As in the studio: the system shares the processors out by sessions first, then by priority.
      detached: true,
      env: { ...process.env, ...environment },
    });
    this.process.on('message', (report: Report) => {
      for (const listener of this.listeners) listener(report);
      if (report.report === 'log' && report.level !== 'info') console.error(report.message);
    });
    // The first message to the engine, ahead of any batch of changes.
    this.process.send({ secret: this.secret, userDataFolder: this.folder });
  }

  get id(): number {
    return this.process.pid!;
  }

  apply(...changes: Change[]) {
    this.process.send({ changes, madeAt: systemTime() } satisfies ChangeBatch);
  }

  /** The next report that the test accepts. */
  report<Name extends Report['report']>(
    name: Name,
    isRight: (report: Extract<Report, { report: Name }>) => boolean = () => true,
  ): Promise<Extract<Report, { report: Name }>> {
    // Reports are not kept: one that arrives before this call is missed. Calling it in the same
    // turn as the change that causes the report is early enough, since messages are only delivered
    // later. A report that never comes leaves the promise pending.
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

  /** Records the first canvas at 1080p. The returned function ends that, and gives the file. */
  async record(folder: string, bitrate: number): Promise<() => Promise<string>> {
    const video = { ...encoder(), width: 1920, height: 1080, bitrate, keyframeSeconds: 2 };
    const start = recordingTo(folder, { context: 1, video, audio: [{ ...track, bitrate: 160 }] });
    this.apply({ op: 'start-output', start });
    // Resolves once the output signals its start, so the caller's clock does not include the
    // start-up.
    await this.report('output', ({ info }) => info.signal === 'start');
    return async () => {
      this.apply({ op: 'stop-output', output: 'recording', force: false });
      // The file is known only from the report that it was written, so the path is not handed out
      // before then.
      return (await this.report('output', ({ info }) => info.signal === 'wrote')).file!;
    };
  }

  async close() {
    // The listener is set before the channel closes, so the exit cannot slip by. No signal is
    // sent: the engine has to end by itself when its channel goes.
    const ended = new Promise(resolve => this.process.once('exit', resolve));
    this.process.disconnect();
    await ended;
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
