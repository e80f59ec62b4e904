import { beforeEach, expect, test } from 'vitest';
import { CombinableCommand, Command } from './command';
import { CommandHistory } from './command-history';

class Move extends CombinableCommand {
  description = 'Move';
  constructor(
    readonly item: string,
    public by: number,
  ) {
    super();
  }
  execute() {}
  rollback() {}
  shouldCombine(other: Move) {
    return other.item === this.item;
  }
  combine(other: Move) {
    this.by += other.by;
  }
}

class OtherMove extends Move {}

class Hide extends Command {
  description = 'Hide';
  execute() {}
  rollback() {}
}

let time: number;
let history: CommandHistory;

beforeEach(() => {
  time = 0;
  history = new CommandHistory(() => time);
});

const entries = () => history.done.map(command => (command instanceof Move ? command.by : 'hide'));

test.each([
  {
    name: 'moves of one drag are one entry',
    next: () => new Move('a', 2),
    after: 400,
    entries: [3],
  },
  { name: 'a pause begins a new entry', next: () => new Move('a', 2), after: 600, entries: [1, 2] },
  { name: 'so does another item', next: () => new Move('b', 2), after: 10, entries: [1, 2] },
  { name: 'and another class', next: () => new OtherMove('a', 2), after: 10, entries: [1, 2] },
])('$name', ({ next, after, entries: expected }) => {
  history.add(new Move('a', 1));
  time += after;
  history.add(next());
  expect(entries()).toEqual(expected);
});

test('a plain command between two moves keeps them apart', () => {
  history.add(new Move('a', 1));
  history.add(new Hide());
  history.add(new Move('a', 2));
  expect(entries()).toEqual([1, 'hide', 2]);
});

test('a drag is one entry, however long the hand rests in it and however soon the next one follows', () => {
  history.add(new Move('a', 1));
  for (const moves of [
    [2, 4],
    [8, 16],
  ]) {
    const release = history.hold();
    for (const by of moves) {
      history.add(new Move('a', by));
      time += 9000;
    }
    release();
  }
  history.add(new Move('a', 32));
  expect(entries()).toEqual([1, 6, 24, 32]);
});

test('what follows an undo is no part of what came before it', () => {
  for (const item of ['a', 'b']) history.add(new Move(item, 1));
  history.takeLast();
  history.add(new Move('a', 2));
  expect(entries()).toEqual([1, 2]);
});

test('nothing combines with what was cleared away', () => {
  history.add(new Move('a', 1));
  history.clear();
  expect(history.add(new Move('a', 2))).toBe(true);
});
