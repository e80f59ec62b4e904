/*
 * Provides small services whose state can be changed, replaced and broken on purpose. Public
 * methods pass their arguments to mutations, and the mutations alone write to `state`.
 * ThingsService keeps plain records by id, while a Thing keeps just its id and goes through the
 * service to read its record.
 */
import { Subject } from 'rxjs';
import { Inject, mutation, ServiceHelper, StatefulService } from 'services/core';

interface CounterState {
  count: number;
  history: (number | null)[];
}

class Endless {
  /**
   * The object contains itself, so JSON.stringify throws on it instead of giving a text.
   */
  next = this;
}

export class CounterService extends StatefulService<CounterState> {
  static override initialState: CounterState = { count: 0, history: [] };

  changed = new Subject<number>();

  add(amount: number): number {
    this.ADD(amount);
    return this.state.count;
  }

  note(first = 1, second: number | null = 2, third = 3) {
    this.NOTE(first, second, third);
  }

  addTwiceTheSameList() {
    const list = [1];
    this.REPLACE_HISTORY(list);
    this.ADD(2);
    // Changes the array after a mutation has received it, which shows wherever the array itself
    // was kept instead of its content at that time.
    list.push(9);
  }

  async addLater(amount: number): Promise<number> {
    await new Promise(resolve => setImmediate(resolve));
    this.ADD(amount);
    this.changed.next(this.state.count);
    return this.state.count;
  }

  async failLater() {
    throw new Error('later');
  }

  fail() {
    throw new Error('on purpose');
  }

  getEndless() {
    return new Endless();
  }

  @mutation()
  ADD(amount: number) {
    this.state.count += amount;
    this.state.history.push(amount);
  }

  @mutation()
  REPLACE_HISTORY(history: number[]) {
    this.state.history = history;
  }

  @mutation()
  NOTE(first = 1, second: number | null = 2, third = 3) {
    this.state.history = [first, second, third];
  }

  @mutation()
  FAIL_HALF_WAY() {
    // Written before the throw, so the change is half done when the error leaves the mutation.
    this.state.count = -1;
    throw new Error('half-way');
  }

  /**
   * With `sync` off the change isn't passed on: when the worker sets 7, the main window stays at
   * 0.
   */
  @mutation({ sync: false })
  SET_PRIVATELY(count: number) {
    this.state.count = count;
  }

  @mutation()
  TOUCH_MORE() {
    this.add(1);
  }
}

interface ThingsState {
  things: Record<string, { id: string; name: string }>;
}

export class ThingsService extends StatefulService<ThingsState> {
  static override initialState: ThingsState = { things: {} };

  create(name: string): Thing {
    const id = `thing-${name}`;
    this.ADD_THING({ id, name });
    return new Thing(id);
  }

  remove(id: string) {
    this.REMOVE_THING(id);
  }

  describe(thing: Thing) {
    return `thing ${thing.name}`;
  }

  list() {
    const all = Object.keys(this.state.things).map(id => new Thing(id));
    return { first: all[0], all };
  }

  @mutation()
  private ADD_THING(thing: { id: string; name: string }) {
    this.state.things[thing.id] = thing;
  }

  @mutation()
  private REMOVE_THING(id: string) {
    delete this.state.things[id];
  }
}

@ServiceHelper('ThingsService')
export class Thing {
  @Inject() private thingsService!: ThingsService;

  constructor(readonly id: string) {}

  get state() {
    // Looked up anew at each read. Once REMOVE_THING has deleted the record this gives undefined,
    // which `isDestroyed` turns into true.
    return this.thingsService.state.things[this.id];
  }

  get name() {
    return this.state.name;
  }

  isDestroyed() {
    return !this.state;
  }

  getModel() {
    return this.state;
  }

  rename(name: string) {
    this.RENAME(name);
  }

  @mutation()
  private RENAME(name: string) {
    this.state.name = name;
  }
}
