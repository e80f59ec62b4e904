import { existsSync, readFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from './replace-file';

/** The files are the studio's own, and some hold stream keys: they are for its user alone. */
const newFileMode = 0o600;

/** Null removes the file. */
type Job = { text: string | null; failure?: unknown };

/**
 * Writes files in the background, each beside its old version and then renamed over it: whatever
 * ends the process, a file holds its last complete content. Of several writes to one path the last
 * one counts; jobs of one path never overlap. What a full disk has refused is tried again once it
 * takes something.
 */
export class FileWrites {
  private waiting = new Map<string, Job>();
  private refused = new Map<string, Job>();
  private running: Promise<void> | null = null;
  /** By path, until a later job there succeeds or somebody is told. */
  private failures = new Map<string, string>();
  private confirming: Promise<void> | null = null;

  constructor(private report: (message: string) => void) {}

  write(path: string, text: string) {
    this.add(path, { text });
  }

  /** Of the text that the source has now, whatever becomes of it before the copy has its turn. */
  copy(source: string, destination: string) {
    try {
      this.write(destination, this.read(source));
    } catch (error) {
      this.fail(destination, error);
    }
  }

  remove(path: string) {
    this.add(path, { text: null });
  }

  /** As the file will be once its job is done. */
  read(path: string): string {
    const job = this.waiting.get(path);
    if (!job) return readFileSync(path, 'utf8');
    if (job.text === null) throw new Error(`The file ${path} was removed`);
    return job.text;
  }

  exists(path: string): boolean {
    const job = this.waiting.get(path);
    return job ? job.text !== null : existsSync(path);
  }

  /** Resolves when everything that was asked for so far has had its turn. */
  async flush() {
    while (this.running) await this.running;
  }

  /** As `flush`, after another try at what was refused. Rejects when that or anything else has failed. */
  confirm(): Promise<void> {
    this.retryRefused();
    this.confirming ??= this.flush().then(() => {
      const failures = [...this.failures.values()];
      this.failures.clear();
      this.confirming = null;
      if (failures.length > 0) throw new Error(failures.join('; '));
    });
    // A job can come after the turn of an earlier question is over, and before that has its answer.
    return this.confirming.then(() => (this.running ? this.confirm() : undefined));
  }

  /**
   * Asked right after a write or a copy: rejects when that one file doesn't reach the disk. It is then
   * for the caller to try again.
   */
  async confirmFile(path: string) {
    const job = this.waiting.get(path);
    await this.flush();
    if (!job?.failure && existsSync(path)) return;
    if (this.refused.get(path) === job) this.refused.delete(path);
    this.failures.delete(path);
    throw job?.failure ?? new Error(`The file ${path} was not written`);
  }

  private add(path: string, job: Job) {
    this.refused.delete(path);
    this.waiting.set(path, job);
    this.running ??= this.run();
  }

  private async run() {
    while (this.waiting.size > 0) {
      const [path, job] = this.waiting.entries().next().value!;
      try {
        await this.carryOut(path, job);
        job.failure = undefined;
        this.failures.delete(path);
        this.retryRefused();
      } catch (error) {
        job.failure = error;
        this.fail(path, error);
        if (this.waiting.get(path) === job) this.refused.set(path, job);
      }
      // A newer job for the same path takes its turn.
      if (this.waiting.get(path) === job) this.waiting.delete(path);
    }
    // At once: a job that came before this was noted would wait for the next one.
    this.running = null;
  }

  private retryRefused() {
    for (const [path, job] of this.refused) this.waiting.set(path, job);
    this.refused.clear();
    if (this.waiting.size > 0) this.running ??= this.run();
  }

  private async carryOut(path: string, { text }: Job) {
    if (text === null) return rm(path, { force: true });
    await mkdir(dirname(path), { recursive: true });
    await replaceFile(path, text, newFileMode);
  }

  private fail(path: string, error: unknown) {
    const message = `Can't write ${path}: ${error}`;
    const isKnown = this.failures.get(path) === message;
    this.failures.set(path, message);
    if (!isKnown) this.report(message);
  }
}

/** The one queue of this process. */
export const fileWrites = new FileWrites(message => console.error(message));
