import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { ObsFormField } from 'services/settings/form-fields';
import type { Source, SourcesService } from 'services/sources';
import { isDeepEqual } from 'util/deep-equal';
import { getDefined } from 'util/defined';
import { CombinableCommand } from '../command';

/** The patch that leads from one to the other. Null takes a setting away. */
function findPatch(from: Settings, to: Settings): Settings {
  const changed = Object.keys({ ...from, ...to }).filter(key => !isDeepEqual(from[key], to[key]));
  return Object.fromEntries(changed.map(key => [key, to[key] ?? null]));
}

/**
 * Notes all settings before and after, since one can change others. The steps of a slider, or the
 * letters of a text, become one entry.
 */
abstract class EditSourceCommand extends CombinableCommand {
  @Inject() private sourcesService!: SourcesService;

  protected readonly source: Source;
  private readonly before: Settings;
  private after?: Settings;

  constructor(
    override readonly sourceId: string,
    private readonly editedNames: string[],
  ) {
    super();
    this.source = getDefined(this.sourcesService.views.getSource(sourceId));
    this.before = this.source.getSettings();
  }

  get description() {
    return $t('Edit %{sourceName}', { sourceName: this.source.name });
  }

  protected abstract edit(): void;

  execute() {
    if (this.after) {
      this.source.updateSettings(findPatch(this.before, this.after));
    } else {
      this.edit();
      this.after = this.source.getSettings();
    }
  }

  rollback() {
    this.source.updateSettings(findPatch(getDefined(this.after), this.before));
  }

  shouldCombine({ sourceId, editedNames }: this) {
    return sourceId === this.sourceId && isDeepEqual(editedNames, this.editedNames);
  }

  combine(other: this) {
    this.after = other.after;
  }
}

export class EditSourceSettingsCommand extends EditSourceCommand {
  constructor(
    sourceId: string,
    private readonly patch: Settings,
  ) {
    super(sourceId, Object.keys(patch));
  }

  protected edit() {
    this.source.updateSettings(this.patch);
  }
}

export class EditSourcePropertiesCommand extends EditSourceCommand {
  constructor(
    sourceId: string,
    private readonly fields: ObsFormField[],
  ) {
    super(
      sourceId,
      fields.map(({ name }) => name),
    );
  }

  protected edit() {
    this.source.setPropertiesFormData(this.fields);
  }
}
