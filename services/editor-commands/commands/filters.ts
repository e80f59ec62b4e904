import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { ObsFormField } from 'services/settings/form-fields';
import type { FilterState, SourceFiltersService } from 'services/source-filters';
import { getDefined } from 'util/defined';
import { CombinableCommand, Command } from '../command';

/** A change of one filter, which is known by its source and its name. */
abstract class FilterCommand extends Command {
  @Inject() protected sourceFiltersService!: SourceFiltersService;

  constructor(
    override readonly sourceId: string,
    protected readonly filterName: string,
  ) {
    super();
  }

  protected get filter(): FilterState {
    return getDefined(this.sourceFiltersService.views.getFilter(this.sourceId, this.filterName));
  }
}

export class AddFilterCommand extends FilterCommand {
  constructor(
    sourceId: string,
    private readonly type: string,
    filterName: string,
  ) {
    super(sourceId, filterName);
  }

  get description() {
    return $t('Add %{filterName}', { filterName: this.filterName });
  }

  execute() {
    this.sourceFiltersService.add(this.sourceId, this.type, this.filterName);
  }

  rollback() {
    this.sourceFiltersService.remove(this.sourceId, this.filterName);
  }
}

export class RemoveFilterCommand extends FilterCommand {
  private readonly removed = structuredClone(this.filter);
  private readonly place = this.findPlace();

  get description() {
    return $t('Remove %{filterName}', { filterName: this.filterName });
  }

  execute() {
    this.sourceFiltersService.remove(this.sourceId, this.filterName);
  }

  rollback() {
    this.sourceFiltersService.addCopy(this.sourceId, this.removed);
    this.sourceFiltersService.setOrder(
      this.sourceId,
      this.filterName,
      this.place - this.findPlace(),
    );
  }

  private findPlace() {
    return this.sourceFiltersService.views
      .filtersBySourceId(this.sourceId, true)
      .findIndex(({ name }) => name === this.filterName);
  }
}

export class ReorderFiltersCommand extends FilterCommand {
  constructor(
    sourceId: string,
    filterName: string,
    /** The new place minus the old one. */
    private readonly delta: number,
  ) {
    super(sourceId, filterName);
  }

  get description() {
    return $t('Reorder %{filterName}', { filterName: this.filterName });
  }

  execute() {
    this.sourceFiltersService.setOrder(this.sourceId, this.filterName, this.delta);
  }

  rollback() {
    this.sourceFiltersService.setOrder(this.sourceId, this.filterName, -this.delta);
  }
}

export class ToggleFilterCommand extends FilterCommand {
  private readonly wasVisible = this.filter.visible;

  get description() {
    const { filterName } = this;
    return $t(this.wasVisible ? 'Disable %{filterName}' : 'Enable %{filterName}', { filterName });
  }

  execute() {
    this.sourceFiltersService.setVisibility(this.sourceId, this.filterName, !this.wasVisible);
  }

  rollback() {
    this.sourceFiltersService.setVisibility(this.sourceId, this.filterName, this.wasVisible);
  }
}

/** The names have to be free in the source. */
export class PasteFiltersCommand extends Command {
  @Inject() private sourceFiltersService!: SourceFiltersService;

  constructor(
    override readonly sourceId: string,
    private readonly filters: (Pick<FilterState, 'name' | 'type' | 'settings'> &
      Partial<Pick<FilterState, 'visible'>>)[],
  ) {
    super();
  }

  get description() {
    return $t('Paste %{filterName}', { filterName: this.filters[0]?.name ?? '' });
  }

  execute() {
    for (const { type, name, settings, visible = true } of this.filters) {
      this.sourceFiltersService.add(this.sourceId, type, name, settings);
      if (!visible) this.sourceFiltersService.setVisibility(this.sourceId, name, false);
    }
  }

  rollback() {
    for (const { name } of this.filters) this.sourceFiltersService.remove(this.sourceId, name);
  }
}

/** The steps of a slider become one entry. */
export class EditFilterPropertiesCommand extends CombinableCommand {
  @Inject() private sourceFiltersService!: SourceFiltersService;

  private readonly previous: FilterState['settings'];

  constructor(
    override readonly sourceId: string,
    private readonly filterName: string,
    private form: ObsFormField[],
  ) {
    super();
    this.previous = this.settings;
  }

  get description() {
    return $t('Edit %{filterName}', { filterName: this.filterName });
  }

  execute() {
    this.sourceFiltersService.setPropertiesFormData(this.sourceId, this.filterName, this.form);
  }

  rollback() {
    const { sourceId, filterName: name } = this;
    // Settings are merged: one that the filter didn't have must be taken away by name.
    const none = Object.fromEntries(Object.keys(this.settings).map(key => [key, null]));
    this.sourceFiltersService.setSettings(sourceId, name, { ...none, ...this.previous });
    this.sourceFiltersService.filterUpdated.next({ sourceId, name });
  }

  shouldCombine(other: this) {
    return other.sourceId === this.sourceId && other.filterName === this.filterName;
  }

  combine(other: this) {
    const isReplaced = ({ name }: ObsFormField) => other.form.some(row => row.name === name);
    this.form = [...this.form.filter(row => !isReplaced(row)), ...other.form];
  }

  private get settings() {
    return this.sourceFiltersService.getObsFilter(this.sourceId, this.filterName).settings;
  }
}
