import type { Settings } from '../protocol';
import type { ConfiguredObject } from './configured-object';
import { copyPlain } from './plain';

/** The kind codes of properties, as forms know them. */
const PropertyKind = {
  boolean: 1,
  integer: 2,
  decimal: 3,
  text: 4,
  path: 5,
  list: 6,
  colour: 7,
  button: 8,
  font: 9,
  editableList: 10,
} as const;

export interface ListEntry {
  name: string;
  value: string | number;
}

export interface FontValue {
  face: string;
  /** 1 is bold, 2 italic. */
  flags: number;
  size: number;
}

/** By kind, only some members are there. */
interface PropertyDetails {
  min?: number;
  max?: number;
  step?: number;
  /** Numbers: 1 is a slider. Texts: 2 has several lines, 3 only informs. Paths: 0 is a file, 2 a folder. */
  type?: number;
  infoType?: number;
  filter?: string;
  defaultPath?: string;
  items?: ListEntry[];
}

export interface PropertyDefinition {
  name: string;
  description: string;
  kind: number;
  /** What the setting is until someone writes it. */
  initial?: unknown;
  details?: PropertyDetails;
  /** Entries of a list, which can follow other settings. */
  items?(settings: Settings): ListEntry[];
  visible?(settings: Settings): boolean;
  press?(object: ConfiguredObject): void;
}

/** One editable property, as it was when the list was asked for. */
export class Property {
  constructor(
    private readonly list: PropertyList,
    private readonly definition: PropertyDefinition,
    private readonly settings: Settings,
    private readonly index: number,
  ) {}

  get name() {
    return this.definition.name;
  }

  get description() {
    return this.definition.description;
  }

  get type() {
    return this.definition.kind;
  }

  get value(): unknown {
    return copyPlain(this.settings[this.name]);
  }

  get enabled() {
    return true;
  }

  get visible() {
    return this.definition.visible?.(this.settings) ?? true;
  }

  get details(): PropertyDetails {
    const details = copyPlain(this.definition.details ?? {});
    if (this.definition.items) details.items = this.definition.items(this.settings);
    return details;
  }

  next(): Property | null {
    return this.list.at(this.index + 1);
  }

  buttonClicked(object: ConfiguredObject) {
    this.definition.press?.(object);
  }
}

export class PropertyList {
  constructor(
    private readonly definitions: readonly PropertyDefinition[],
    private readonly settings: Settings,
  ) {}

  count() {
    return this.definitions.length;
  }

  first(): Property | null {
    return this.at(0);
  }

  get(name: string): Property | null {
    return this.at(this.definitions.findIndex(definition => definition.name === name));
  }

  at(index: number): Property | null {
    const definition = this.definitions[index];
    return definition ? new Property(this, definition, this.settings, index) : null;
  }
}

type Extras = Partial<PropertyDefinition>;

/** For a row that changes nothing here: its value is kept, for collections of other systems. */
export const hidden = { visible: () => false };

export const flag = (
  name: string,
  description: string,
  initial: boolean,
  extras?: Extras,
): PropertyDefinition => ({ name, description, kind: PropertyKind.boolean, initial, ...extras });

export const integer = (
  name: string,
  description: string,
  initial: number,
  [min, max]: [number, number],
  extras?: Extras,
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.integer,
  initial,
  details: { min, max, step: 1, type: 0 },
  ...extras,
});

/** Numbers with a fraction are always sliders: forms have no other input for them. */
export const slider = (
  name: string,
  description: string,
  initial: number,
  [min, max, step]: [number, number, number],
  extras?: Extras,
): PropertyDefinition => ({
  name,
  description,
  kind: Number.isInteger(step) ? PropertyKind.integer : PropertyKind.decimal,
  initial,
  details: { min, max, step, type: 1 },
  ...extras,
});

export const text = (
  name: string,
  description: string,
  initial = '',
  extras?: Extras,
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.text,
  initial,
  details: { type: 0 },
  ...extras,
});

export const longText = (name: string, description: string, extras?: Extras): PropertyDefinition =>
  text(name, description, '', { details: { type: 2 }, ...extras });

/** Says something and keeps nothing. */
export const warning = (
  name: string,
  description: string,
  visible: PropertyDefinition['visible'],
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.text,
  details: { type: 3, infoType: 2 },
  visible,
});

export const file = (
  name: string,
  description: string,
  filter: string,
  extras?: Extras,
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.path,
  initial: '',
  details: { type: 0, filter, defaultPath: '' },
  ...extras,
});

export const list = (
  name: string,
  description: string,
  initial: string | number,
  items: ListEntry[] | ((settings: Settings) => ListEntry[]),
  extras?: Extras,
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.list,
  initial,
  items: typeof items === 'function' ? items : () => copyPlain(items),
  ...extras,
});

/** Packed as the engine packs colours: red lowest, alpha highest. */
export const colour = (
  name: string,
  description: string,
  initial = 0xffffffff,
  extras?: Extras,
): PropertyDefinition => ({ name, description, kind: PropertyKind.colour, initial, ...extras });

export const button = (
  name: string,
  description: string,
  press: (object: ConfiguredObject) => void,
): PropertyDefinition => ({ name, description, kind: PropertyKind.button, press });

export const font = (
  name: string,
  description: string,
  initial: FontValue,
): PropertyDefinition => ({ name, description, kind: PropertyKind.font, initial });

export const editableList = (
  name: string,
  description: string,
  filter: string,
): PropertyDefinition => ({
  name,
  description,
  kind: PropertyKind.editableList,
  initial: [],
  details: { filter, defaultPath: '' },
});
