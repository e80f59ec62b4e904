import type { Settings } from '../protocol';
import { EngineObject } from './engine-object';
import { copyPlain } from './plain';
import { type PropertyDefinition, PropertyList } from './properties';

/** What all inputs, filters or transitions of one type id have in common. */
export interface ObjectType {
  id: string;
  properties: readonly PropertyDefinition[];
  /** Settings without a property of their own, and those that depend on the moment of creation. */
  moreDefaults?(): Settings;
}

/** An engine object with settings that a form can edit: an input, a filter or a transition. */
export abstract class ConfiguredObject extends EngineObject {
  private readonly defaults: Settings;
  private readonly written: Settings = {};

  constructor(
    name: string,
    protected readonly type: ObjectType,
    settings: Settings | null | undefined,
  ) {
    super(name);
    this.defaults = { ...type.moreDefaults?.() };
    for (const { name, initial } of type.properties)
      if (initial !== undefined && !(name in this.defaults)) this.defaults[name] = initial;
    this.merge(settings);
  }

  /** The type id, such as "image_source". */
  get id(): string {
    return this.type.id;
  }

  /** A copy, with the type's defaults and everything that was ever written, known or not. */
  get settings(): Settings {
    return copyPlain({ ...this.defaults, ...this.written });
  }

  /** Members without a value bring the default back. */
  update(patch: Settings | null | undefined) {
    this.merge(patch);
    this.settingsChanged();
  }

  get properties(): PropertyList | null {
    if (this.type.properties.length === 0) return null;
    return new PropertyList(this.type.properties, this.settings);
  }

  /** `settings` is always complete. */
  save() {}

  /** Without a copy, for reading inside the binding. */
  protected setting(name: string): unknown {
    return this.written[name] ?? this.defaults[name];
  }

  protected abstract settingsChanged(): void;

  protected merge(patch: Settings | null | undefined) {
    for (const [name, value] of Object.entries(patch ?? {}))
      if (value === null || value === undefined) delete this.written[name];
      else this.written[name] = copyPlain(value);
  }
}
