import { useLayoutEffect } from 'react';
import { isDeepEqual } from 'util/deep-equal';
import { useOnCreate } from 'views/store';
import type { EntryProps } from './platform-form';

/** `overtaken`: the user has chosen something else, or left, before the answer came. */
export type FillOutcome = 'filled' | 'failed' | 'overtaken';

/** The entry that a form edits. Each edit builds on the last, also before the form is drawn again. */
export class EditedEntry<Entry extends object> {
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
      const fields = Object.entries(await answer).filter(([name]) =>
        isDeepEqual(before[name as keyof Entry], this.value[name as keyof Entry]),
      );
      if (own !== this.fills) return 'overtaken';
      this.update(Object.fromEntries(fields) as Partial<Entry>);
      return 'filled';
    } catch (failure) {
      if (own !== this.fills) return 'overtaken';
      onFailure(failure);
      return 'failed';
    }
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
