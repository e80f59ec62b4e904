/*
 * Runs the worker's start-up on small classes made inside each test, checking the order that
 * `InitAfter` gives and what a persistent service stores. The classes come from callbacks that
 * import `services/core` themselves, because `startWorker` resets the modules and an earlier copy
 * would hold another `Service`.
 */
import { expect, test } from 'vitest';
import { startWorker } from './worker.fixture';

test('a service starts right after the one that it names, and only once', async () => {
  const started: string[] = [];
  const createServices = async () => {
    const { InitAfter, Service } = await import('services/core');
    class Noting extends Service {
      override init() {
        started.push(this.serviceName);
      }
    }
    class Egg extends Noting {}
    class Hen extends Noting {}
    class Chick extends Noting {}
    class Fox extends Noting {}
    // Egg and Hen name each other, a ring that must still end with one start each. Fox is asked
    // for by nobody and stays out of the list.
    InitAfter('Egg')(Hen);
    InitAfter('Hen')(Egg);
    InitAfter('Hen')(Chick);
    return { Egg, Hen, Chick, Fox };
  };
  const { getService } = await startWorker(() => [createServices()]);
  expect(started).toEqual([]);
  getService('Egg');
  expect(started).toEqual(['Egg', 'Hen', 'Chick']);
});

test('what a service filters out of its state is neither stored nor restored', async () => {
  const createService = async () => {
    const { PersistentStatefulService } = await import('services/core');
    class MailService extends PersistentStatefulService<object> {
      static override defaultState = { sound: false, volume: 1, unread: 0 };
      static override filter = (state: object) => ({ ...state, unread: 0 });
    }
    return { MailService };
  };
  const key = 'PersistentStatefulService-MailService';
  const storage = { [key]: '{"volume":2,"unread":5}' };
  const { getService } = await startWorker(() => [createService()], { storage });
  const mail = getService<import('services/core').StatefulService<object>>('MailService');
  expect(mail.state).toEqual({ sound: false, volume: 2, unread: 0 });

  mail.state = { sound: true, volume: 1, unread: 7 };
  mail.store.flush();
  // Volume 1 and the filtered unread 0 equal their defaults, so the text holds `sound` alone.
  expect(storage[key]).toBe('{"sound":true}');
});
