// biome-ignore-all lint/correctness/noComponentHookFactories: each test makes its own views, once
// biome-ignore-all lint/correctness/useHookAtTopLevel: `Shows` calls these functions as hooks
import { act, createContext, type ReactNode, useLayoutEffect } from 'react';
import { Subject } from 'rxjs';
import { StatefulService } from 'services/core';
import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { useSubscription } from 'views/hooks/timing';
import { createTestRoot } from 'views/mount.fixture';
import { afterEach, expect, test, vi } from 'vitest';
import {
  initStore,
  injectChild,
  injectFormBinding,
  injectQuery,
  injectState,
  injectWatch,
  mutation,
  useController,
  useModule,
} from '.';

const store = new Store();
setStore(store);
const render = createTestRoot();
const change = (work: () => unknown) => act(async () => void work());
afterEach(() => render(null));

/** Records what it would show. */
function Shows({ read, into }: { read: () => unknown; into: unknown[] }) {
  into.push(read());
  return null;
}

class Shelf {
  state = { books: [{ title: 'A' }], owner: { name: 'Ann' } };

  get titles() {
    return this.state.books.map(book => book.title).join();
  }

  @mutation()
  add(title: string) {
    this.state.books.push({ title });
  }
}

class Library {
  state = injectState(Shelf);
  bind = injectFormBinding(
    () => this.state.owner,
    patch => this.state.setOwner({ ...this.state.owner, ...patch }),
  );

  get clock() {
    StatefulService.onStateRead?.('ClockService');
    return store.read('ClockService');
  }

  has(title: string) {
    return this.state.titles.includes(title);
  }
}

test('a view renders again for what it read, however it read it, and for nothing else', async () => {
  const useLibrary = () => useModule(Library);
  const shown = { getter: [], method: [], binding: [], nested: [], service: [] };
  let library!: ReturnType<typeof useLibrary>;
  const reads = {
    getter: () => useLibrary().titles,
    method: () => useLibrary().has('B'),
    binding: () => useLibrary().bind.name.value,
    nested: () => useLibrary().state.getters.owner.name,
    service: () => useLibrary().clock,
  };
  const keep = () => {
    library = useLibrary();
  };
  await render([
    <Shows key="keep" read={keep} into={[]} />,
    ...Object.entries(reads).map(([name, read]) => (
      <Shows key={name} read={read} into={shown[name as keyof typeof shown]} />
    )),
  ]);
  const before = library.books;
  await change(() => library.add('B'));
  await change(() => library.bind.name.onChange('Bo'));
  await change(() => store.replace('ClockService', 1));
  await change(() => store.replace('ClockService', 2));

  expect(shown).toEqual({
    getter: ['A', 'A,B'],
    method: [false, true],
    binding: ['Ann', 'Bo'],
    nested: ['Ann', 'Bo'],
    service: [undefined, 1, 2],
  });
  expect(before).toHaveLength(1);
  expect(library.books[0]).toBe(before[0]);
});

test('a shared module ends with its last view, unless it says that it stays', async () => {
  class Passing {
    id = Symbol('module');
  }
  class Staying extends Passing {
    static readonly outlastsViews = true;
  }
  for (const [source, count] of [
    [Passing, 2],
    [Staying, 1],
  ] as const) {
    const ids: unknown[] = [];
    for (const key of ['first', 'second']) {
      await render(<Shows key={key} read={() => useModule(source).id} into={ids} />);
      await render(null);
    }
    expect(new Set(ids).size).toBe(count);
  }
});

test('a subscription calls what the view has rendered last', async () => {
  const events = new Subject<void>();
  const heard: string[] = [];
  const listen = (name: string) => () => useSubscription(events, () => void heard.push(name));
  await render(<Shows read={listen('first')} into={[]} />);
  await render(<Shows read={listen('second')} into={[]} />);
  events.next();
  expect(heard).toEqual(['second']);
});

test('a module starts once, is found beneath its creator, and ends with all that it owns', async () => {
  const log: string[] = [];
  const hooks = (name: string) => ({
    init: () => log.push(`+${name}`),
    destroy: () => log.push(`-${name}`),
  });
  const counter = (start: number) => {
    const state = injectState({ count: start });
    injectWatch(
      () => state.count,
      (count, last) => log.push(`${last}>${count}`),
    );
    injectChild(() => hooks('child'));
    return { state, ...hooks('root') };
  };
  const shown: number[] = [];
  let setCount!: (count: number) => void;
  function Root({ children }: { children: ReactNode }) {
    shown.push(useModule(counter, [5], 'Counter').count);
    return children;
  }
  function Child() {
    const module = useModule<ReturnType<typeof counter>>('Counter').extend(() => hooks('more'));
    setCount = module.setCount;
    // Before the root listens.
    useLayoutEffect(() => setCount(6), []);
    return null;
  }
  await render(
    <Root>
      <Child />
    </Root>,
  );
  await render(null);
  await change(() => setCount(7));
  expect(shown).toEqual([5, 6]);
  expect(log).toEqual(['+child', '+root', '+more', '5>6', '-child', '-root', '-more']);
});

test('a query takes only the answer to its last question, and outlives a failure', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const asked: Record<string, { resolve(data: string): void; reject(error: string): void }> = {};
  const fetch = (word: string) =>
    new Promise<string>((resolve, reject) => {
      asked[word] = { resolve, reject };
    });
  const state = injectState({ word: 'a' });
  const search = () => ({ query: injectQuery('', fetch, () => state.word) });
  const shown: unknown[] = [];
  await render(<Shows read={() => ({ ...useModule(search).query })} into={shown} />);
  await change(() => state.setWord('b'));
  await change(() => asked.b.resolve('B'));
  await change(() => asked.a.resolve('A'));
  expect(shown.at(-1)).toEqual({ isLoading: false, data: 'B', error: null });
  await change(() => state.setWord('c'));
  await change(() => asked.c.reject('offline'));
  expect(shown.at(-1)).toEqual({ isLoading: false, data: 'B', error: 'offline' });
});

test('a controller starts once, and its store renders the views whose selection changed', async () => {
  class Controller {
    store = initStore({ starts: 0, tags: ['a'] });

    init() {
      this.store.update('starts', this.store.starts + 1);
    }

    tag(name: string) {
      this.store.setState(state => state.tags.push(name));
    }
  }
  const controller = new Controller();
  const Context = createContext<Controller | null>(null);
  const useStore = () => useController(Context).store;
  const shown = { starts: [], tags: [], fresh: [] };
  await render(
    <Context value={controller}>
      <Shows read={() => useStore().useState(state => state.starts)} into={shown.starts} />
      <Shows read={() => useStore().useState(state => state.tags)} into={shown.tags} />
      <Shows read={() => useStore().useState(state => [state.starts])} into={shown.fresh} />
    </Context>,
  );
  const { tag } = controller;
  await change(() => tag('b'));
  await change(() => controller.store.setState(state => state.tags.sort()));
  expect(shown).toEqual({ starts: [1], tags: [['a'], ['a', 'b']], fresh: [[1], [1]] });
});
