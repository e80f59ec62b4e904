import type { FilterState, Settings } from '../protocol';
import { ConfiguredObject } from './configured-object';
import { filterTypeIds, findFilterType } from './filter-types';
import type { Input } from './input';
import { journal } from './journal';

/** Changes the picture or the sound of the input that it is attached to. */
export class Filter extends ConfiguredObject {
  private input: Input | null = null;
  private works = true;

  get enabled(): boolean {
    return this.works;
  }

  set enabled(enabled: boolean) {
    this.works = !!enabled;
    this.settingsChanged();
  }

  /** Called by the input, which holds the filter from now on. */
  attachTo(input: Input) {
    this.hold();
    this.input?.removeFilter(this);
    this.input = input;
  }

  detach() {
    this.input = null;
    this.letGo();
  }

  toState(): FilterState {
    return {
      handle: this.handle,
      type: this.id,
      name: this.name,
      enabled: this.works,
      settings: this.settings,
    };
  }

  protected settingsChanged() {
    if (this.input) journal.touch(this.input);
  }

  protected dispose() {}
}

export const FilterFactory = {
  /** The filter does nothing until it is attached to an input. */
  create(type: string, name: string, settings?: Settings | null): Filter {
    const filterType = findFilterType(type);
    if (!filterType) throw new Error(`There is no filter type "${type}" on this system`);
    return new Filter(name, filterType, settings);
  },

  types(): string[] {
    return filterTypeIds();
  },
};
