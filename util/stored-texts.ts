import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import writeFileAtomic from 'write-file-atomic';

// One file a key, so that a damaged file costs one key only.
const suffix = '.txt';
const fileName = (key: string) => encodeURIComponent(key) + suffix;

/** All texts of the folder by key. A file that can't be read is left out and reported. */
export function readStoredTexts(
  folder: string,
  report: (message: string) => void,
): Record<string, string> {
  const texts: Record<string, string> = {};
  mkdirSync(folder, { recursive: true });
  for (const name of readdirSync(folder)) {
    if (!name.endsWith(suffix)) continue;
    try {
      const key = decodeURIComponent(name.slice(0, -suffix.length));
      texts[key] = readFileSync(join(folder, name), 'utf8');
    } catch (error) {
      report(`Stored text ${name} can't be read: ${error}`);
    }
  }
  return texts;
}

/**
 * Writes texts by key, each beside its old file and then renamed over it: whatever ends the
 * process, every file holds its last complete text. Of several changes to one key the last counts.
 */
export class StoredTextsWriter {
  private waiting = new Map<string, string | null>();
  private running: Promise<void> | null = null;

  constructor(
    private folder: string,
    private report: (message: string) => void,
  ) {
    mkdirSync(folder, { recursive: true });
  }

  write(key: string, text: string | null) {
    this.waiting.set(key, text);
    this.running ??= this.run().finally(() => {
      this.running = null;
    });
  }

  /** Keeps a text that couldn't be understood beside its place. */
  async setAside(key: string) {
    const path = join(this.folder, fileName(key));
    await rename(path, `${path}.damaged`).catch(() => undefined);
  }

  /** Resolves when all that was written so far is on disk. */
  async flush() {
    while (this.running) await this.running;
  }

  private async run() {
    while (this.waiting.size > 0) {
      const [key, text] = this.waiting.entries().next().value!;
      this.waiting.delete(key);
      const path = join(this.folder, fileName(key));
      try {
        if (text === null) await rm(path, { force: true });
        else await writeFileAtomic(path, text);
      } catch (error) {
        this.report(`Stored text "${key}" can't be written: ${error}`);
      }
    }
  }
}
