/** A change that can be undone. What it needs for that it takes in its constructor, before it runs. */
export abstract class Command {
  /** Names the change in the menu, such as "Move Camera"; read each time it enters a history. */
  abstract get description(): string;

  /** Runs once, and again with each redo. */
  abstract execute(): unknown;

  abstract rollback(): void | Promise<void>;
}

/** A command that can take up the one that follows it, as the moves of one drag. */
export abstract class CombinableCommand extends Command {
  /** Whether a newer command of the same class, which has run, can become a part of this one. */
  abstract shouldCombine(other: this): boolean;

  abstract combine(other: this): void;
}
