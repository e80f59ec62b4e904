import { copyFile, mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import writeFileAtomic from 'write-file-atomic';

type Job = { text: string } | { copyOf: string } | { remove: true };

/**
 * Writes files in the background, each beside its old version and then renamed over it: whatever
 * ends the process, a file holds its last complete content. Of several writes to one path the last
 * one counts; jobs of one path never overlap.
 */
export class FileWrites {
  private waiting = new Map<string, Job>();
  private running: Promise<void> | null = null;

  constructor(private report: (message: string) => void) {}

  write(path: string, text: string) {
    this.add(path, { text });
  }

  copy(source: string, destination: string) {
    // What still waits to be written to the source belongs into the copy.
    this.add(destination, this.waiting.get(source) ?? { copyOf: source });
  }

  remove(path: string) {
    this.add(path, { remove: true });
  }

  /** The text that is on its way to a path, for who reads it meanwhile. */
  pendingText(path: string): string | undefined {
    const job = this.waiting.get(path);
    return job && 'text' in job ? job.text : undefined;
  }

  /** Resolves when everything that was asked for so far is on disk. */
  async flush() {
    while (this.running) await this.running;
  }

  private add(path: string, job: Job) {
    this.waiting.set(path, job);
    this.running ??= this.run();
  }

  private async run() {
    while (this.waiting.size > 0) {
      const [path, job] = this.waiting.entries().next().value!;
      try {
        await this.carryOut(path, job);
      } catch (error) {
        this.report(`Can't write ${path}: ${error}`);
      }
      // A newer job for the same path takes its turn.
      if (this.waiting.get(path) === job) this.waiting.delete(path);
    }
    // At once: a job that came before this was noted would wait for the next one.
    this.running = null;
  }

  private async carryOut(path: string, job: Job) {
    if ('remove' in job) return rm(path, { force: true });
    await mkdir(dirname(path), { recursive: true });
    if ('text' in job) return writeFileAtomic(path, job.text);
    // A copy of what another job of this queue writes: that job is older and done.
    await copyFile(job.copyOf, path);
  }
}

/** The one queue of this process. */
export const fileWrites = new FileWrites(message => console.error(message));
