import type { Change } from '../protocol';

/** A piece of the model that the engine process holds a copy of. */
export interface Recorded {
  toChange(): Change;
}

type Send = (changes: Change[]) => void;

/**
 * Keeps the engine process's copy of the model up to date. A changed piece is read once, at the end of
 * the turn, however often it was touched. Without a process nothing is noted: a new one gets everything.
 */
class Journal {
  private readonly pieces = new Set<Recorded>();
  private readonly touched = new Set<Recorded>();
  /** Parts that have changed by themselves, with the piece that each belongs to. */
  private readonly touchedParts = new Map<Recorded, Recorded>();
  private waiting: Change[] = [];
  private send: Send | null = null;
  private flushPlanned = false;

  add(piece: Recorded) {
    this.pieces.add(piece);
    this.touch(piece);
  }

  touch(piece: Recorded) {
    if (!this.send || !this.pieces.has(piece)) return;
    // Last again, so that a scene comes after the input it was just given.
    this.touched.delete(piece);
    this.touched.add(piece);
    this.planFlush();
  }

  /** As `touch`, where one small part of a large piece has changed. */
  touchPart(part: Recorded, whole: Recorded) {
    if (!this.send || !this.pieces.has(whole)) return;
    this.touchedParts.set(part, whole);
    this.planFlush();
  }

  remove(piece: Recorded, change: Change) {
    if (!this.pieces.delete(piece)) return;
    this.touched.delete(piece);
    if (!this.send) return;
    // What it leaves behind is noted once, however many go: nothing in it refers to what is gone by then.
    this.waiting.push(change);
    this.planFlush();
  }

  /** Something to do once, after all changes so far. False when no engine process is there to do it. */
  command(change: Change): boolean {
    if (!this.send) return false;
    this.settle();
    this.waiting.push(change);
    this.planFlush();
    return true;
  }

  /** Hands the whole model over, and from now on what changes. */
  connect(send: Send) {
    this.disconnect();
    this.send = send;
    send([...this.pieces].map(piece => piece.toChange()));
  }

  disconnect() {
    this.send = null;
    this.touched.clear();
    this.touchedParts.clear();
    this.waiting = [];
  }

  get connected() {
    return this.send !== null;
  }

  flush() {
    this.settle();
    if (this.waiting.length === 0) return;
    const changes = this.waiting;
    this.waiting = [];
    this.send?.(changes);
  }

  private settle() {
    for (const piece of this.touched) this.waiting.push(piece.toChange());
    for (const [part, whole] of this.touchedParts) {
      if (this.touched.has(whole) || !this.pieces.has(whole)) continue;
      this.waiting.push(part.toChange());
    }
    this.touched.clear();
    this.touchedParts.clear();
  }

  private planFlush() {
    if (this.flushPlanned) return;
    this.flushPlanned = true;
    setImmediate(() => {
      this.flushPlanned = false;
      this.flush();
    });
  }
}

export const journal = new Journal();
