import type { ConfiguredObject, Settings } from 'obs-api';
import { Inject } from 'services/core';
import type { ObsFormField } from 'services/settings/form-fields';
import { getPropertiesFormData, setPropertiesFormData } from 'services/settings/property-form';
import type { SourcePanel } from 'services/windows/view-names';
import type { SourcesService } from '..';
import type { PropertiesManagerSettings } from '../records';

/**
 * Stands between one of the engine's objects and the studio: it keeps settings that the engine doesn't,
 * gives the form that edits the object, and does what its kind of source needs besides.
 */
export abstract class PropertiesManager {
  @Inject() protected sourcesService!: SourcesService;

  /** Properties that the form leaves out. */
  readonly denylist: readonly string[] = [];
  /** A view that takes the place of the form. */
  readonly customUIComponent: SourcePanel | null = null;

  /** Work that ends later asks this before it touches the object. */
  destroyed = false;

  constructor(
    readonly obsSource: ConfiguredObject,
    public settings: PropertiesManagerSettings,
    /** Missing for transitions. */
    readonly sourceId?: string,
  ) {}

  /** Called once, right after the construction. */
  init() {}

  destroy() {
    this.destroyed = true;
  }

  /** What the patch leaves out stays. */
  applySettings(patch: PropertiesManagerSettings) {
    this.settings = { ...this.settings, ...patch };
    if (this.sourceId) {
      this.sourcesService.updatePropertiesManagerSettingsInStore(this.sourceId, this.settings);
    }
  }

  /** The engine's settings of the object have changed. */
  handleSettingsChange(_settings: Settings) {}

  getPropertiesFormData(): ObsFormField[] {
    return getPropertiesFormData(this.obsSource).filter(
      ({ name }) => !this.denylist.includes(name),
    );
  }

  setPropertiesFormData(fields: ObsFormField[]) {
    const settings = setPropertiesFormData(this.obsSource, fields);
    if (settings) this.handleSettingsChange(settings);
  }
}
