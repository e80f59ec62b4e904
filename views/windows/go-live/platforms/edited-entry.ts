import { useLayoutEffect } from 'react';
import { isDeepEqual } from 'util/deep-equal';
import { useOnCreate } from 'views/store';
import type { EntryProps } from './platform-form';

/** `overtaken`: the user has chosen something else, or left, before the answer came. */
export type FillOutcome = 'filled' | 'failed' | 'overtaken';

/** The fields that a fill has brought, and what they had held. */
export interface FilledFields<Entry = object> {
  before: Partial<Entry>;
  filled: Partial<Entry>;
}

/** The entry that a form edits. Each edit builds on the last, also before the form is drawn again. */
export class EditedEntry<Entry extends object> {
  lastFill: FilledFields<Entry> = { before: {}, filled: {} };

  private fills = 0;

  constructor(private props: EntryProps<Entry>) {}

  get value() {
    return this.props.value;
  }

  receive(props: EntryProps<Entry>) {
    this.props = props;
  }

  update = (patch: Partial<Entry>) => {
    const { onChange } = this.props;
    const value = { ...this.value, ...patch };
    this.props = { value, onChange };
    onChange(value);
  };

  /**
   * Takes over fields from a platform, but none that were edited meanwhile. A later call ends it.
   */
  async fill(
    answer: Promise<Partial<Entry>>,
    onFailure: (failure: unknown) => void,
  ): Promise<FillOutcome> {
    const own = ++this.fills;
    const before = this.value;
    try {
      const filled = this.selectUnchanged(before, await answer);
      if (own !== this.fills) return 'overtaken';
      this.lastFill = { before, filled };
      this.update(filled);
      return 'filled';
    } catch (failure) {
      if (own !== this.fills) return 'overtaken';
      onFailure(failure);
      return 'failed';
    }
  }

  /** What belongs to a broadcast leaves with it, except what was edited since. */
  undo({ before, filled }: FilledFields<Entry>) {
    this.update(this.selectUnchanged(filled, before, Object.keys(filled)));
  }

  /** Those of `fields` for which the entry still has what it had at `earlier`. */
  private selectUnchanged(
    earlier: Partial<Entry>,
    fields: Partial<Entry>,
    names = Object.keys(fields),
  ) {
    const unchanged = (names as (keyof Entry)[]).filter(name =>
      isDeepEqual(earlier[name], this.value[name]),
    );
    return Object.fromEntries(unchanged.map(name => [name, fields[name]])) as Partial<Entry>;
  }

  /** For a choice that the awaited answer would undo. */
  cancelFill = () => {
    this.fills++;
  };
}

export function useEditedEntry<Entry extends object>(props: EntryProps<Entry>) {
  const entry = useOnCreate(() => new EditedEntry(props));
  entry.receive(props);
  useLayoutEffect(() => entry.cancelFill, [entry]);
  return entry;
}
