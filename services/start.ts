import { createStore } from 'services/core/create-store';
import { createStateSender, StateReceiver } from 'services/core/replication';
import type { RealmService } from 'services/realm';
import { watchSecrets } from 'services/secrets/hide-in-log';
import { listSecrets } from 'services/secrets/secret-fields';
import { vault } from 'services/secrets/vault';
import { ServicesManager } from 'services/services-manager';
import { getStartRecord } from 'shell/client/ipc';
import { setEnvironment } from 'util/build-mode';

/** Prepares a window or the worker for services: registry, database, store. Runs before anything else uses them. */
export async function startServices() {
  const { windowId, env } = getStartRecord();
  setEnvironment(env);
  const manager = ServicesManager.instance as ServicesManager;
  if (windowId === 'worker') await vault.open();
  const owners = manager.getStatefulServicesAndMutators();
  const store = createStore(owners);

  if (windowId === 'worker') {
    for (const [name, fields] of manager.listSecretFields()) {
      watchSecrets(() => listSecrets(store.read(name), fields));
    }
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
