import { userFiles } from './user-files';

const fileName = 'open-recordings.json';

/** The process that writes it, by file; null for a name that was taken in advance. */
type Writers = Map<string, number | null>;

/**
 * Parts of the recording that haven't been announced. The list is on disk too: when all ends at once, the next
 * run announces them.
 */
class OpenRecordings {
  private readonly open: Writers = new Map();
  /** Their engine is gone. They stay on disk until somebody has heard of them. */
  private readonly cutOff: Writers = new Map();

  /** At the start of a run: those that the one before has left. */
  restore() {
    for (const [file, writer] of Object.entries(userFiles.readRecord(fileName))) {
      this.open.set(file, typeof writer === 'number' ? writer : null);
    }
  }

  opened(file: string, writer: number | null) {
    // It has the name of an earlier one.
    this.cutOff.delete(file);
    this.open.set(file, writer);
    this.store();
  }

  announced(file: string) {
    if (this.open.delete(file) || this.cutOff.delete(file)) this.store();
  }

  /** Each is in order, and about to be announced. */
  closed() {
    this.open.clear();
    this.store();
  }

  /** Gives those that nobody goes on with, each once. */
  takeCutOff(): [file: string, writer: number | null][] {
    const files = [...this.open];
    for (const [file, writer] of files) this.cutOff.set(file, writer);
    this.open.clear();
    return files;
  }

  /** False as soon as a new recording has its name. */
  isCutOff(file: string, writer: number | null) {
    return this.cutOff.get(file) === writer;
  }

  private store() {
    userFiles.writeRecord(fileName, Object.fromEntries([...this.cutOff, ...this.open]));
  }
}

export const openRecordings = new OpenRecordings();
