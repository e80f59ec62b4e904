import { createStore } from 'services/core/create-store';
import { createStateSender, StateReceiver } from 'services/core/replication';
import type { RealmService } from 'services/realm';
import { ServicesManager } from 'services/services-manager';
import { getStartRecord } from 'shell/client/ipc';
import { setEnvironment } from 'util/build-mode';

/** Prepares a window or the worker for services: registry, database, store. Runs before anything else uses them. */
export async function startServices() {
  const { windowId, env } = getStartRecord();
  setEnvironment(env);
  const manager = ServicesManager.instance as ServicesManager;
  const store = createStore(manager.getStatefulServicesAndMutators());

  if (windowId === 'worker') {
    const sender = createStateSender(store);
    const realm = manager.initService('RealmService') as RealmService;
    await realm.connect();
    realm.sendChanges(sender);
    return { manager, store };
  }
  const receiver = new StateReceiver(store);
  manager.connectToWorker(receiver);
  const realm = manager.initService('RealmService') as RealmService;
  await realm.connect();
  realm.receiveChanges(receiver);
  receiver.start();
  return { manager, store };
}
