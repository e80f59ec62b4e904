import { expect, test, vi } from 'vitest';
import {
  arrange,
  changeParents,
  moveAbove,
  moveBelow,
  moveInside,
  type Nodes,
  nodesBelow,
} from './node-tree';
import type { SceneNodeState } from './records';

/** "A F(b G(c) d) E": capital letters with brackets are folders. */
function parse(text: string): SceneNodeState[] {
  const parents = [''];
  return [...text.matchAll(/(\w)(\(?)(\)*)/g)].map(([, id, opens, closes]) => {
    const parentId = parents.at(-1)!;
    if (opens) parents.push(id);
    for (const _ of closes) parents.pop();
    return { id, parentId, sceneNodeType: opens ? 'folder' : 'item' } as SceneNodeState;
  });
}

function print(nodes: Nodes, parentId = ''): string {
  const children = nodes.filter(node => node.parentId === parentId);
  return children
    .map(({ id, sceneNodeType }) =>
      sceneNodeType === 'folder' ? `${id}(${print(nodes, id)})` : id,
    )
    .join(' ');
}

const scene = 'A F(b G(c) d) E';

test.each([
  ['A', moveBelow, 'b', 'F(b A G(c) d) E'],
  ['A', moveBelow, 'F', 'F(b G(c) d) A E'],
  ['c', moveBelow, 'F', 'A F(b G() d) c E'],
  ['G', moveBelow, 'E', 'A F(b d) E G(c)'],
  ['E', moveBelow, 'G', 'A F(b G(c) E d)'],
  ['A', moveAbove, 'd', 'F(b G(c) A d) E'],
  ['E', moveAbove, 'b', 'A F(E b G(c) d)'],
  ['F', moveAbove, 'A', 'F(b G(c) d) A E'],
  ['E', moveInside, 'G', 'A F(b G(E c) d)'],
  ['d', moveInside, 'F', 'A F(d b G(c)) E'],
  ['c', moveInside, '', 'c A F(b G() d) E'],
  ['A d', moveBelow, 'c', 'F(b G(c A d)) E'],
  ['b E', moveAbove, 'A', 'b E A F(G(c) d)'],
  ['A G', moveInside, 'F', 'F(A G(c) b d) E'],
])('%s %o %s', (nodeIds, move, otherId, expected) => {
  const moved = move(parse(scene), nodeIds.split(' '), otherId);
  expect(print(moved)).toBe(expected);
  // The order must be right by itself.
  const order = moved.map(({ id }) => id);
  expect(arrange(moved, order)).toEqual(order);
});

test('a folder never gets into itself', () => {
  const nodes = parse(scene);
  expect(() => moveBelow(nodes, ['F'], 'b')).toThrow(
    'The parent id should not be equal the child id',
  );
  expect(() => moveBelow(nodes, ['F'], 'c')).toThrow('should not be equal');
  expect(() => moveInside(nodes, ['G'], 'G')).toThrow('should not be equal');
  const wanted = { A: 'G', F: 'G', G: '', b: 'E' };
  expect(print(changeParents(nodes, Object.entries(wanted)))).toBe('F(b d) G(A c) E');
});

test('an order from before keeps newer nodes, and no folder apart from what it holds', () => {
  const nodes = parse(scene);
  expect(arrange(nodes, ['E', 'd', 'F', 'G', 'x'])).toEqual(['A', 'E', 'F', 'b', 'd', 'G', 'c']);
});

test('folders that hold each other end the search, which says so', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const nodes = parse('F() G()');
  nodes[0].parentId = 'G';
  nodes[1].parentId = 'F';
  expect(nodesBelow(nodes, 'F').map(({ id }) => id)).toEqual(['G']);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  expect(arrange(nodes, []).toSorted()).toEqual(['F', 'G']);
});
