import { isRecord } from 'util/records';
import { v4 as uuid } from 'uuid';
import type { Row } from './database';

type MemberType =
  | 'string'
  | 'int'
  | 'double'
  | 'bool'
  | 'uuid'
  | 'object'
  | 'list'
  | 'dictionary'
  /** The name of a schema: a nested record. */
  | (string & {});

export interface Member {
  type: MemberType;
  default?: unknown;
  /** Of an object, list or dictionary. */
  objectType?: string;
  optional?: boolean;
}

export interface ObjectSchema {
  name: string;
  properties: Record<string, MemberType | Member>;
  /** Records exist inside others only. */
  embedded?: boolean;
}

export const getMember = (schema: ObjectSchema, name: string): Member => {
  const member = schema.properties[name];
  return typeof member === 'object' ? member : { type: member };
};

const emptyValues: Record<string, unknown> = {
  string: '',
  int: 0,
  double: 0,
  bool: false,
  list: [],
  dictionary: {},
};

/** The schema of the record that a member holds, if it holds one. */
export function nestedSchema(member: Member): string | null {
  if (member.type === 'object') return member.objectType ?? null;
  return member.type === 'uuid' || member.type in emptyValues ? null : member.type;
}

/** Whether a member can hold a value; what it can't hold is never stored. */
export function canHold(member: Member, value: unknown): boolean {
  if (value === null || value === undefined) return true;
  switch (member.type) {
    case 'string':
    case 'uuid':
      return typeof value === 'string';
    case 'int':
      return Number.isInteger(value);
    case 'double':
      return typeof value === 'number' && Number.isFinite(value);
    case 'bool':
      return typeof value === 'boolean';
    case 'list':
      return Array.isArray(value);
    default:
      return typeof value === 'object' && !Array.isArray(value);
  }
}

type FindSchema = (name: string) => ObjectSchema | undefined;

export const createRow = (schema: ObjectSchema, findSchema: FindSchema): Row =>
  addDefaults({ _id: uuid() }, schema, findSchema);

/** Gives a record, and those in it, the members that they lack: the schema may be newer than they are. */
export function addDefaults(row: Row, schema: ObjectSchema, findSchema: FindSchema): Row {
  for (const name of Object.keys(schema.properties)) {
    if (name === '_id') continue;
    const member = getMember(schema, name);
    const inner = findSchema(member.objectType ?? member.type);
    if (row[name] === undefined) {
      row[name] =
        inner && nestedSchema(member) && member.default !== null
          ? { _id: uuid(), ...structuredClone(member.default as object) }
          : structuredClone(member.default ?? emptyValues[member.type] ?? null);
    }
    if (!inner || member.type === 'dictionary') continue;
    for (const part of [row[name]].flat()) {
      if (isRecord(part)) addDefaults(part as Row, inner, findSchema);
    }
  }
  return row;
}
