import { isRecord } from 'util/records';

/**
 * The way to a value in a widget's settings. In a list a text is the `id` or `key` of an entry, which
 * is found wherever it has moved, and a number is a position.
 */
export type Path = (string | number)[];

const positionIn = (list: unknown[], step: string | number) =>
  typeof step === 'number'
    ? step
    : list.findIndex(entry => isRecord(entry) && String(entry.id ?? entry.key) === step);

export function readAt(root: unknown, path: Path): unknown {
  return path.reduce((value, step) => {
    if (Array.isArray(value)) return value[positionIn(value, step)];
    return isRecord(value) ? value[step] : undefined;
  }, root);
}

/** A copy. Records on the way are made; an entry that its list no longer has doesn't come back. */
export function writeAt(root: unknown, [step, ...rest]: Path, value: unknown): unknown {
  if (step === undefined) return value;
  if (Array.isArray(root)) {
    const position = positionIn(root, step);
    return root.map((entry, index) => (index === position ? writeAt(entry, rest, value) : entry));
  }
  const record = isRecord(root) ? root : {};
  return { ...record, [step]: writeAt(record[step], rest, value) };
}

export const toList = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : []);
