import { CombinableCommand, type Command } from './command';

export const historyLimit = 500;
const combineTime = 500;

/** What was done and undone, newest last. */
export class CommandHistory {
  readonly undone: Command[] = [];
  readonly done: Command[] = [];

  private combinesUntil = 0;
  /** What was added since `hold`; null when it has ended. */
  private held: Set<Command> | null = null;

  constructor(private now: () => number = () => performance.now()) {}

  /**
   * Takes up a command that has run. Commands of one kind that follow each other quickly become one
   * entry; then the answer is false.
   */
  add(command: Command): boolean {
    if (command instanceof CombinableCommand) {
      const last = this.now() < this.combinesUntil ? this.done.at(-1) : undefined;
      this.combinesUntil = this.held ? Number.POSITIVE_INFINITY : this.now() + combineTime;
      if (
        last instanceof CombinableCommand &&
        last.constructor === command.constructor &&
        last.shouldCombine(command)
      ) {
        last.combine(command);
        return false;
      }
      this.held?.add(command);
    }
    this.done.push(command);
    return true;
  }

  /** Until the answer is called, commands combine after any pause, but with none from before or after. */
  hold(): () => void {
    this.held = new Set();
    this.combinesUntil = 0;
    return () => {
      this.held = null;
      this.combinesUntil = 0;
    };
  }

  /** To undo it. The next command is no part of the one before it. */
  takeLast(): Command | undefined {
    this.combinesUntil = 0;
    return this.done.pop();
  }

  /** What has combined since `hold`, newest first. */
  takeHeld(): Command[] {
    const taken: Command[] = [];
    for (let last = this.done.at(-1); last && this.held?.has(last); last = this.done.at(-1)) {
      taken.push(last);
      this.takeLast();
    }
    return taken;
  }

  clear() {
    this.done.length = 0;
    this.undone.length = 0;
  }
}
