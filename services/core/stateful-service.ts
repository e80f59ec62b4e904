import { getStore, setStore } from './mutations';
import { getServiceInstance } from './registry';
import { Service } from './service';
import type { Store } from './store';

/** A service whose state every window holds, and which only its mutations change. */
export abstract class StatefulService<State extends object> extends Service {
  static initialState?: object;

  /**
   * The names of the members of the state, at any depth, that hold tokens and keys. The log never
   * shows them, and a service that is stored seals them.
   */
  static secretFields: readonly string[] = [];

  /** Told of each read of a service's state. */
  static onStateRead: ((serviceName: string) => void) | null = null;

  static setupStore(store: Store) {
    setStore(store);
  }

  static getStore(): Store {
    return getStore();
  }

  get store(): Store {
    return getStore();
  }

  get state(): State {
    return readState(this.serviceName);
  }

  /** For mutation bodies. */
  set state(state: State) {
    getStore().replace(this.serviceName, state);
  }

  /** The read-only view of the state, made anew on each read. */
  get views(): unknown {
    return undefined;
  }
}

/** A service's state without the way through the service, for objects that lists make by the thousand. */
export function readState<State>(serviceName: string): State {
  StatefulService.onStateRead?.(serviceName);
  return getStore().read(serviceName) as State;
}

type ViewsOf<T> = T extends { views: infer V } ? V : never;

/** Answers about a service's state, computed from this window's own copy. */
export abstract class ViewHandler<State> {
  constructor(readonly state: State) {}

  protected getServiceViews<T extends Service>(
    service: abstract new (...args: never[]) => T,
  ): ViewsOf<T> {
    return (getServiceInstance(service.name) as unknown as { views: ViewsOf<T> }).views;
  }
}
