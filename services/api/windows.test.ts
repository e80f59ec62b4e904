/*
 * Runs a worker and several windows in one process and checks that their states stay equal. Each
 * window gets its own copy of the modules and a connection to one shared Hub. Blocking calls reach
 * the worker at once, while other messages wait in the Hub's queue until `deliver` runs, so a test
 * decides what overtakes what. `settle` alternates between pending work and deliveries until both
 * have calmed down.
 */
import type { Ipc } from 'shell/client/ipc';
import { makeFolder } from 'test/helpers/folder';
import { createStartRecord } from 'test/helpers/start-record';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { InternalApiService } from './internal-api';
import type { JsonRpcRequestOptions } from './jsonrpc';
import type { CounterService, ThingsService } from './windows.fixture';

type Listener = (...args: unknown[]) => void;

/**
 * Passes values through text, as between processes: objects lose their identity, and undefined in
 * a list becomes null. A bare undefined is let through because JSON.parse would throw on it.
 */
const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)));

/** Stands in for the main process: relays between windows that all live in this process. */
class Hub {
  listeners = new Map<string, Map<string, Listener>>();
  registered: string[] = [];
  /** Messages to windows wait here, as they do while a window's thread is busy. They get their text late. */
  queue: (() => void)[] = [];
  answer: unknown;

  connect(windowId: string): Ipc {
    const channels = new Map<string, Listener>();
    this.listeners.set(windowId, channels);
    return {
      send: (channel, ...args) => this.route(windowId, channel, args),
      // Goes past the queue and calls the worker's listener directly. The worker has to send
      // 'services-response' before that listener returns, because `route` puts the response into
      // `answer`, which is read right after.
      sendSync: <T>(_channel: string, request: unknown) => {
        this.listeners.get('worker')!.get('services-request')!(copy(request));
        return copy(this.answer) as T;
      },
      invoke: () => Promise.reject(new Error('not used')),
      on: (channel, listener) => {
        channels.set(channel, listener as Listener);
        return () => channels.delete(channel);
      },
    };
  }

  deliver() {
    // Empties the queue before the first message runs, so what is sent in reply waits for the next
    // call.
    for (const message of this.queue.splice(0)) message();
  }

  private route(from: string, channel: string, args: unknown[]) {
    // The copy is made inside the queued function, so an object changed between sending and
    // delivery arrives with its later content. A window that doesn't listen on the channel gets
    // nothing.
    const to = (windowId: string, toChannel: string, ...rest: unknown[]) =>
      this.queue.push(() => this.listeners.get(windowId)?.get(toChannel)?.(...copy(rest)));
    // The position in `registered` is the number by which the worker addresses a window: main is 0
    // and child is 1, and 'store-state' turns the number back into the window.
    if (channel === 'store-register') {
      this.registered.push(from);
      to('worker', 'store-sendState', this.registered.length - 1);
    } else if (channel === 'store-missed') {
      // Asks for the state again under the number the window already has, without registering a
      // second time.
      to('worker', 'store-sendState', this.registered.indexOf(from));
    } else if (channel === 'store-state') to(this.registered[args[0] as number], channel, args[1]);
    else if (channel === 'services-request-async') to('worker', 'services-request', ...args);
    else if (channel === 'services-response') {
      this.answer = args[0];
      for (const windowId of this.registered) to(windowId, 'services-response-async', ...args);
    } else for (const windowId of this.registered) to(windowId, channel, ...args);
  }
}

interface Window {
  counter: CounterService;
  things: ThingsService;
  api: InternalApiService;
  store: import('services/core/store').Store;
}

async function openWindow(hub: Hub, windowId: string): Promise<Window> {
  // Has to come before the imports below. Without it the second window would get the modules of
  // the first, and with them the same services and the same store.
  vi.resetModules();
  vi.doMock('app-services', async () => ({
    ...(await vi.importActual<object>('app-services')),
    ...(await import('./windows.fixture')),
  }));
  const { attachShell } = await import('shell/client/ipc');
  const { startServices } = await import('services/start');
  const core = await import('services/core');
  attachShell(hub.connect(windowId), createStartRecord(windowId, makeFolder()));
  const { store } = await startServices();
  if (windowId === 'worker') {
    core.getServiceInstance<import('./ipc-server').IpcServerService>('IpcServerService').listen();
  }
  return {
    store,
    counter: core.getServiceInstance('CounterService'),
    things: core.getServiceInstance('ThingsService'),
    api: core.getServiceInstance('InternalApiService'),
  };
}

let hub: Hub;
let worker: Window;
let main: Window;
let child: Window;

/**
 * One round isn't enough: a request, its work in the worker and the answer each need a turn of
 * their own, and `addLater` waits for a further one.
 */
const settle = async () => {
  for (let i = 0; i < 5; i++) {
    await new Promise(resolve => setImmediate(resolve));
    hub.deliver();
  }
};

beforeEach(async () => {
  hub = new Hub();
  // The worker comes first because the Hub sends the registrations and requests of the others to
  // it. Opening the others one after another fixes their numbers.
  worker = await openWindow(hub, 'worker');
  main = await openWindow(hub, 'main');
  child = await openWindow(hub, 'child');
  await settle();
});

afterEach(() => vi.doUnmock('app-services'));

test('a blocking call shows its changes at once, and every window ends equal to the worker', async () => {
  expect(main.store.state.bulkLoadFinished).toBe(true);
  worker.counter.add(1); // on its way to the windows when the call overtakes it
  expect(main.counter.add(2)).toBe(3);
  expect(main.counter.state).toEqual(worker.counter.state);
  // The child still has 0 because its messages are in the queue. Main already has both changes,
  // and the queued copies must not count again: a second 1 and 2 would make 6.
  expect(child.counter.state.count).toBe(0);
  await settle();
  expect(main.counter.state).toEqual({ count: 3, history: [1, 2] });
  expect(child.counter.state).toEqual(main.counter.state);
});

test('a window that opens while something changes has each change once', async () => {
  const late = await openWindow(hub, 'late');
  hub.deliver(); // the worker is asked for its state
  // The state has been asked for but hasn't arrived, so this change could reach the new window
  // both within the state and as a message of its own. A count of 2 would show that it was applied
  // twice.
  worker.counter.add(1);
  await settle();
  expect(late.counter.state).toEqual({ count: 1, history: [1] });
});

test('after more changes than one text can hold, the windows take the whole state', async () => {
  const large = 'x'.repeat(20_000_000);
  // 30 times 20 million characters make 600 million, more than the roughly 537 million that one
  // string can hold in V8.
  for (let count = 0; count < 30; count++) worker.store.relay!(large);
  worker.counter.add(1);
  await settle();
  // A change after the whole state was taken must build on it: 1 and then 2 give 3.
  worker.counter.add(2);
  await settle();
  expect(child.counter.state).toEqual({ count: 3, history: [1, 2] });
  // Who registers is a new page, and loses the sound meters of the one before.
  expect(hub.registered).toEqual(['main', 'child']);
});

test('a record says what was changed then, not what became of it since', async () => {
  worker.counter.addTwiceTheSameList();
  await settle();
  // The text is made at delivery, after the 9 was pushed. A record that held the list itself would
  // bring the 9 ahead of the 2 that ADD appends.
  expect(child.counter.state.history).toEqual(worker.counter.state.history);
});

test('a change that fails half-way leaves all windows equal', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  expect(() => worker.counter.FAIL_HALF_WAY()).toThrow('half-way');
  await settle();
  expect(error).toHaveBeenCalledTimes(2); // once a window
  error.mockRestore();
  // Compares with the worker instead of a fixed number, so it doesn't matter here whether the
  // count of -1 is kept or undone, as long as all agree.
  expect(child.counter.state).toEqual(worker.counter.state);
});

test('a local change stays in its window', async () => {
  worker.counter.SET_PRIVATELY(7);
  await settle();
  expect([worker.counter.state.count, main.counter.state.count]).toEqual([7, 0]);
});

test('objects cross windows as references and find their state', async () => {
  const thing = main.things.create('a');
  expect(thing.name).toBe('a');
  thing.rename('b'); // a change made by an object in a window
  // Read without `settle`, so the change has to reach the worker within the call itself.
  expect(worker.things.state.things[thing.id].name).toBe('b');
  expect(main.things.describe(thing)).toBe('thing b');
  const { first, all } = main.things.list();
  expect([first.name, all.length]).toEqual(['b', 1]);
  main.things.remove(thing.id);
  // The id belongs to the object and outlives the record, whereas a change needs the record and
  // throws.
  expect(thing.id).toBe('thing-a');
  expect(() => thing.rename('c')).toThrow('on destroyed object "Thing["thing-a"]"');
});

test('an absent argument takes its default in any position, and null does not', async () => {
  // Text has no undefined in lists, so an absent argument would arrive as null unless it is
  // marked. The three parts of this test cover a blocking call, an action and a mutation passed on
  // from the worker.
  main.counter.note(undefined, null, undefined);
  expect(main.counter.state.history).toEqual([1, null, 3]);
  main.counter.actions.note(7, undefined, 9);
  await settle();
  expect(child.counter.state.history).toEqual([7, 2, 9]);
  worker.counter.NOTE(undefined, undefined, 6);
  await settle();
  expect(child.counter.state.history).toEqual([1, 2, 6]);
});

test('a request can ask for its changes, and gets the models of what its result names', () => {
  const ask = (method: string, options: JsonRpcRequestOptions, ...args: unknown[]) =>
    worker.api.executeServiceRequest({
      jsonrpc: '2.0',
      id: 1,
      method,
      params: { resource: 'ThingsService', args, ...options },
    });
  const reference = { _type: 'HELPER', resourceId: 'Thing["thing-a"]' };
  const model = { id: 'thing-a', name: 'a' };
  worker.counter.add(1); // no change of the request
  const { result, mutations } = ask('create', { fetchMutations: true }, 'a');
  expect(mutations).toEqual([{ type: 'ThingsService.ADD_THING', payload: { args: [model] } }]);
  // The result carries the reference and the fields of the model side by side; compact mode below
  // leaves just the reference.
  expect(result).toEqual({ ...reference, ...model });
  expect(ask('list', { compactMode: true }).result).toEqual({ first: reference, all: [reference] });

  // As an API does that has objects of its own for the same ids.
  vi.spyOn(worker.api, 'getResource').mockImplementation(id =>
    id === 'ThingsService' ? worker.things : { getModel: () => ({ name: 'public' }) },
  );
  // The model comes from what `getResource` gives for the id, so the name is 'public' and the real
  // record's id is absent.
  const shown = { ...reference, name: 'public' };
  expect(ask('list', {}).result).toEqual({ first: shown, all: [shown] });
});

test('actions answer with promises, streams reach every reader', async () => {
  const values: unknown[] = [];
  child.counter.changed.subscribe(value => values.push(value));
  // The subscription has to reach the worker before the value is sent, since a Subject doesn't
  // repeat earlier values to those who come later.
  await settle();
  const result = main.counter.actions.return.addLater(5);
  await settle();
  await expect(result).resolves.toBe(5);
  expect(values).toEqual([5]);
  expect([...worker.api.subscriptions.keys()]).toEqual(['CounterService.changed']);
  const failing = main.counter.actions.return.failLater();
  // The expectation is attached before the rejection arrives, or it would count as unhandled while
  // `settle` runs.
  const rejection = expect(failing).rejects.toMatchObject({ error: 'Error: later' });
  await settle();
  await rejection;
});

test('an error in the worker fails the call and leaves later calls alone', () => {
  // The worker raises the error a second time from a timer. Fake timers hold it back until
  // `runAllTimers` throws it where the test can catch it.
  vi.useFakeTimers();
  expect(() => main.counter.fail()).toThrow('check the errors in the worker window');
  expect(() => vi.runAllTimers()).toThrow('on purpose'); // raised again, for the log
  // The method itself succeeds here; it is the result, linked to itself, that can't be turned into
  // text.
  expect(() => main.counter.getEndless()).toThrow('check the errors in the worker window');
  expect(() => vi.runAllTimers()).toThrow('circular');
  vi.useRealTimers();
  expect(main.counter.add(1)).toBe(1);
});

test('a mutation may touch its state and arguments only', () => {
  expect(() => worker.counter.TOUCH_MORE()).toThrow('attempted to access this.add');
});
