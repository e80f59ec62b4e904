/** A record whose names are the user's: they keep their order, and may repeat. */
export class Fields {
  constructor(readonly entries: [name: string, value: unknown][]) {}
}

const isStructure = (value: unknown): value is object =>
  typeof value === 'object' && value !== null;

function print(structure: object, depth: number, itemNumber?: number): string[] {
  const indent = ' '.repeat(depth);
  if (Array.isArray(structure)) {
    return structure.flatMap((element, index) =>
      isStructure(element)
        ? print(element, depth, index + 1)
        : `${indent}${index + 1}. ${element ?? ''}`,
    );
  }
  const entries = structure instanceof Fields ? structure.entries : Object.entries(structure);
  const [first, others] = itemNumber ? [`${itemNumber}. `, '   '] : ['', ''];
  return entries.flatMap(([name, value], index) => {
    const label = `${indent}${index === 0 ? first : others}${name}:`;
    if (!isStructure(value)) return `${label} ${value ?? ''}`;
    return [label, ...print(value, depth + others.length + 2)];
  });
}

/** A titled block of the report, made of a text, a record or a list. */
export class Section {
  constructor(
    private readonly title: string,
    private readonly value: unknown,
  ) {}

  toString(): string {
    const { title, value } = this;
    const rule = '-'.repeat(title.length + 4);
    const body = isStructure(value) ? print(value, 0) : [String(value)];
    return [rule, `| ${title} |`, rule, '', ...body, '', ''].join('\n');
  }
}

export const formatDate = (time: number) => new Date(time).toString();
