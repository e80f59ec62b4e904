import { beforeEach, expect, test, vi } from 'vitest';
import { MeterRelay } from './meter-relay';
import { ServiceCalls } from './service-calls';
import { Shutdown } from './shutdown';
import { StateRelay } from './state-relay';

let sent: string[];

/** Writes down what it is sent. */
function party(id: number, name: string) {
  const closing: (() => void)[] = [];
  const window = {
    id,
    destroyed: false,
    send: (channel: string, ...args: unknown[]) => {
      sent.push([name, channel, ...args.map(arg => JSON.stringify(arg))].join(' '));
    },
    onClosed: (listener: () => void) => {
      closing.push(listener);
      return () => {};
    },
    close() {
      window.destroyed = true;
      for (const listener of closing) listener();
    },
  };
  return window;
}

const request = (id: string, noReturn = false) => ({ id, params: { noReturn } });

beforeEach(() => {
  sent = [];
});

test('calls wait for the worker, are answered by id, and fail once it has ended', async () => {
  const calls = new ServiceCalls(party(0, 'worker'), () => {});
  const window = party(1, 'main');

  const early = calls.request(request('a'));
  calls.requestAsync(window, request('b'));
  expect(sent).toEqual([]);
  calls.start();
  calls.respond({ id: 'b' });
  calls.respond({ id: 'nobody asked' });
  calls.respond({ id: 'a' });
  expect(await early).toEqual({ id: 'a' });
  expect(sent).toEqual([
    'worker services-request {"id":"a","params":{"noReturn":false}}',
    'worker services-request {"id":"b","params":{"noReturn":false}}',
    'main services-response-async {"id":"b"}',
  ]);

  const unanswered = calls.request(request('c'));
  calls.requestAsync(window, request('e'));
  sent = [];
  calls.end();
  expect(sent).toEqual([]);
  expect(await unanswered).toMatchObject({ id: 'c', error: { code: -32000 } });
  expect(await calls.request(request('d'))).toMatchObject({ id: 'd', error: { code: -32000 } });
});

test('windows get the state once the worker is ready, then every change', () => {
  const relay = new StateRelay(party(0, 'worker'), () => {});
  const [main, child, closed, late] = ['main', 'child', 'closed', 'late'].map((name, index) =>
    party(index + 1, name),
  );
  for (const window of [main, child, closed]) relay.register(window);
  closed.close();
  relay.start();
  expect(sent).toEqual([
    'main initFinished',
    'child initFinished',
    'worker store-sendState 1',
    'worker store-sendState 2',
  ]);

  sent = [];
  relay.register(late);
  relay.sendState(late.id, { number: 7 });
  child.close();
  relay.sendChanges({ from: 8 });
  expect(sent).toEqual([
    'late initFinished',
    'worker store-sendState 4',
    'late store-state {"number":7}',
    'main store-mutation {"from":8}',
    'late store-mutation {"from":8}',
  ]);
});

test('a worker that answers the shutdown may take its time, a silent one gets 10 seconds', () => {
  vi.useFakeTimers();
  const close = vi.fn();
  const worker = party(0, 'worker');

  const patient = new Shutdown({ worker, close });
  patient.start(true);
  patient.start(true);
  expect(sent).toEqual(['worker shutdown true']);
  patient.workerListens();
  expect(sent).toEqual(['worker shutdown true', 'worker shutdown true']);
  patient.acknowledge();
  // A signal, after the user has closed the window.
  patient.start();
  patient.start();
  expect(sent.slice(2)).toEqual(['worker shutdown false']);
  vi.advanceTimersByTime(60_000);
  expect(close).not.toHaveBeenCalled();
  patient.complete();
  expect(close).toHaveBeenCalledTimes(1);

  new Shutdown({ worker, close }).start();
  vi.advanceTimersByTime(9999);
  expect(close).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  expect(close).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('a window gets the levels of its own meters while it can be seen, and they end with it', () => {
  const relay = new MeterRelay(party(0, 'worker'));
  const [main, child] = ['main', 'child'].map((name, id) => ({
    ...party(id + 1, name),
    state: { visible: true, minimized: false },
  }));
  const deliver = () => {
    sent = [];
    relay.deliver(['a', 'b', 'c', 'untaken'].map(id => [id, 0 as never]));
    return sent;
  };
  relay.take(main, 'a');
  relay.take(main, 'b');
  relay.take(child, 'c');
  expect(deliver()).toEqual([
    'main meter-levels [["a",0],["b",0]]',
    'child meter-levels [["c",0]]',
  ]);
  child.state.minimized = true;
  relay.close('a');
  expect(deliver()).toEqual(['main meter-levels [["b",0]]']);

  sent = [];
  relay.endAllOf(main);
  child.close();
  expect(sent).toEqual(['worker meter-channels-lost ["b"]', 'worker meter-channels-lost ["c"]']);
  expect(deliver()).toEqual([]);
});
