import { isDeepEqual } from 'util/deep-equal';

/**
 * What an input shows: its owner's value, or the user's edit of it. An edit travels to the worker
 * and comes back as the owner's value, often after the user has gone on; that must undo nothing.
 */
export class ShownValue<T> {
  current: T;
  /** Reported and not yet back, the oldest first. */
  private underway: T[] = [];

  constructor(private given: T) {
    this.current = given;
  }

  receive(value: T) {
    if (isDeepEqual(value, this.given)) return;
    this.given = value;
    const position = this.underway.findIndex(edit => isDeepEqual(edit, value));
    this.underway = position < 0 ? [] : this.underway.slice(position + 1);
    if (position < 0) this.current = value;
  }

  report(edit: T) {
    this.current = edit;
    this.underway.push(edit);
  }

  /** The edit that is shown was reported and has not come back. */
  get isWaiting() {
    return this.underway.length > 0 && isDeepEqual(this.underway.at(-1), this.current);
  }

  /** For an edit that the owner did not take. */
  revert() {
    this.underway = [];
    this.current = this.given;
  }
}
