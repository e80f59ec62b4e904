import { randomUUID } from 'node:crypto';
import { readFileSync, readlinkSync } from 'node:fs';
import { isRecord } from 'util/records';
import { userFiles } from './user-files';

const fileName = 'open-recordings.json';

/** This computer and this container, also after a restart: only here do ids of processes say who writes. */
function findSystem(): string {
  try {
    const computer = readFileSync('/etc/machine-id', 'utf8').trim();
    return `${computer} ${readlinkSync('/proc/self/ns/pid')}`;
  } catch {
    return randomUUID();
  }
}

const ownSystem = findSystem();

/** The process that writes a file. */
interface Writer {
  /** Null for a name that was taken in advance. */
  id: number | null;
  /** Where it has that id. */
  system: string;
}

type Writers = Map<string, Writer>;

/**
 * Parts of the recording that haven't been announced. The list is on disk too: when all ends at once, the next
 * run announces them. A copy of the user's data brings it to other computers, too.
 */
class OpenRecordings {
  private readonly open: Writers = new Map();
  /** Their engine is gone. They stay on disk until somebody has heard of them. */
  private readonly cutOff: Writers = new Map();

  /** At the start of a run: those that the one before has left. */
  restore() {
    for (const [file, writer] of Object.entries(userFiles.readRecord(fileName))) {
      // Earlier versions stored nothing but the id.
      const { id, system } = isRecord(writer) ? writer : { id: writer, system: '' };
      this.open.set(file, { id: typeof id === 'number' ? id : null, system: `${system}` });
    }
  }

  opened(file: string, id: number | null) {
    // It has the name of an earlier one.
    this.cutOff.delete(file);
    this.open.set(file, { id, system: ownSystem });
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
  takeCutOff() {
    const files = [...this.open];
    for (const [file, writer] of files) this.cutOff.set(file, writer);
    this.open.clear();
    return files.map(([file, { id, system }]) => ({
      file,
      writer: id,
      isFromElsewhere: system !== ownSystem,
    }));
  }

  /** False as soon as a new recording has its name. */
  isCutOff(file: string, writer: number | null) {
    return this.cutOff.get(file)?.id === writer;
  }

  private store() {
    userFiles.writeRecord(fileName, Object.fromEntries([...this.cutOff, ...this.open]));
  }
}

export const openRecordings = new OpenRecordings();
