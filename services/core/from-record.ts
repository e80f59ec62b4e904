/**
 * How a helper object holds on to its record in the state. The record is looked up at each read, so one
 * that comes back by an undo is found again; while it is gone, its last data stay readable.
 */
export class FollowedRecord<State> {
  private last: State | undefined;

  constructor(private readonly find: () => State | undefined) {
    this.last = find();
  }

  get value(): State {
    this.last = this.find() ?? this.last;
    return this.last as State;
  }

  get isGone(): boolean {
    return !this.find();
  }
}

/** Marks a member of a helper object that shows the member of that name of one of its records. */
export function FromRecord(record: string) {
  return (target: object, key: string) => {
    Object.defineProperty(target, key, {
      get(this: Record<string, Record<string, unknown> | undefined>) {
        return this[record]?.[key];
      },
      configurable: true,
      enumerable: true,
    });
  };
}
