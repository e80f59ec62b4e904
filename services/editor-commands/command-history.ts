import { CombinableCommand, type Command } from './command';

export const historyLimit = 500;
const combineTime = 500;

/** What was done and undone, newest last. */
export class CommandHistory {
  readonly undone: Command[] = [];
  readonly done: Command[] = [];

  private combinesUntil = 0;
  private isHeld = false;

  constructor(private now: () => number = () => performance.now()) {}

  /**
   * Takes up a command that has run. Commands of one kind that follow each other quickly become one
   * entry; then the answer is false.
   */
  add(command: Command): boolean {
    if (command instanceof CombinableCommand) {
      const last = this.now() < this.combinesUntil ? this.done.at(-1) : undefined;
      this.combinesUntil = this.isHeld ? Number.POSITIVE_INFINITY : this.now() + combineTime;
      if (
        last instanceof CombinableCommand &&
        last.constructor === command.constructor &&
        last.shouldCombine(command)
      ) {
        last.combine(command);
        return false;
      }
    }
    this.done.push(command);
    return true;
  }

  /** Until the answer is called, what is added now and later combines after any pause. */
  hold(): () => void {
    this.isHeld = true;
    return () => {
      this.isHeld = false;
      this.combinesUntil = Math.min(this.combinesUntil, this.now() + combineTime);
    };
  }

  clear() {
    this.done.length = 0;
    this.undone.length = 0;
  }
}
