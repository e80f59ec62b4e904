import { getModule, setStore } from './mutations';
import { Store } from './store';

/** The window's store, with an entry for each service of the registry. */
export function createStore(owners: Map<string, Parameters<typeof getModule>[0]>): Store {
  const store = new Store();
  setStore(store);
  for (const [name, owner] of owners) store.registerModule(name, getModule(owner));
  return store;
}
