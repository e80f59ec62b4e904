import { useLayoutEffect } from 'react';
import { isDeepEqual } from 'util/deep-equal';
import { useOnCreate } from 'views/store';
import type { EntryProps } from './platform-form';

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
   * Tells whether it came to that.
   */
  async fill(answer: Promise<Partial<Entry>>, onFailure: (failure: unknown) => void) {
    const own = ++this.fills;
    const before = this.value;
    try {
      const fields = Object.entries(await answer).filter(([name]) =>
        isDeepEqual(before[name as keyof Entry], this.value[name as keyof Entry]),
      );
      if (own !== this.fills) return false;
      this.update(Object.fromEntries(fields) as Partial<Entry>);
      return true;
    } catch (failure) {
      if (own === this.fills) onFailure(failure);
      return false;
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
