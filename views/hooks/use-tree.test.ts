import { expect, test } from 'vitest';
import { sortTree, type TreeNode } from './use-tree';

const write = (nodes: TreeNode[]): string =>
  nodes.map(({ key, children }) => key + (children ? `(${write(children)})` : '')).join(' ');

/** A folder with two items, an empty folder and an item. */
const getTree = (): TreeNode[] => [
  { key: 'f', children: [{ key: 'a' }, { key: 'b' }] },
  { key: 'e', children: [] },
  { key: 'c' },
];
const places: Record<string, string> = { f: '0-0', a: '0-0-0', b: '0-0-1', e: '0-1', c: '0-2' };

test.each([
  { drop: 'c above f', expected: 'c f(a b) e()' },
  { drop: 'f below c', expected: 'e() c f(a b)' },
  { drop: 'c onto e', expected: 'f(a b) e(c)' },
  { drop: 'c onto a', expected: 'f(a(c) b) e()' },
  { drop: 'a below e', expected: 'f(b) e() a c' },
  { drop: 'c below f', expanded: true, expected: 'f(c a b) e()' },
  { drop: 'c below f', onlyLeaves: true, expanded: true, expected: 'f(a b) c e()' },
  { drop: 'c onto e', onlyLeaves: true, expected: 'f(a b) e() c' },
  { drop: 'f onto a', expected: 'f(a b) e() c' },
])('$drop, only leaves: $onlyLeaves, expanded: $expanded', options => {
  const { drop, expected, onlyLeaves = false, expanded = false } = options;
  const [dragged, where, target] = drop.split(' ');
  const index = Number(places[target].at(-1));
  const dropPosition = index + { above: -1, onto: 0, below: 1 }[where]!;
  const sorted = sortTree(
    onlyLeaves,
    {
      node: { key: target, pos: places[target], expanded },
      dragNode: { key: dragged },
      dropPosition,
      dropToGap: where !== 'onto',
    },
    getTree(),
  );
  expect(write(sorted)).toBe(expected);
});
