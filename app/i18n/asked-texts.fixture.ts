import { type ESTree, parseSync, Visitor } from 'vite';

const lookUps = ['$t', '$translateIfExist', '$translateIfExistWithCheck'];

export interface AskedText {
  key: string;
  /** Names of the values that the caller gives; null where they can't be read from the source. */
  values: string[] | null;
  line: number;
}

/** The texts that an expression can have, as far as they stand in the source. */
function readTexts(expression: ESTree.Node): string[] {
  switch (expression.type) {
    case 'Literal':
      return typeof expression.value === 'string' ? [expression.value] : [];
    case 'TemplateLiteral':
      return expression.expressions.length === 0 ? [expression.quasis[0].value.cooked ?? ''] : [];
    case 'ConditionalExpression':
      return [...readTexts(expression.consequent), ...readTexts(expression.alternate)];
    default:
      return [];
  }
}

function readNames(values: ESTree.Node | undefined): string[] | null {
  if (!values) return [];
  if (values.type !== 'ObjectExpression') return null;
  const names = values.properties.map(property =>
    property.type === 'Property' && property.key.type === 'Identifier' && !property.computed
      ? property.key.name
      : null,
  );
  return names.includes(null) ? null : (names as string[]);
}

/** Every text that a source file has translated. */
export function findAskedTexts(fileName: string, source: string): AskedText[] {
  const asked: AskedText[] = [];
  new Visitor({
    CallExpression({ callee, arguments: [key, values], start }) {
      if (callee.type !== 'Identifier' || !lookUps.includes(callee.name) || !key) return;
      const line = source.slice(0, start).split('\n').length;
      for (const text of readTexts(key)) asked.push({ key: text, values: readNames(values), line });
    },
  }).visit(parseSync(fileName, source).program);
  return asked;
}
