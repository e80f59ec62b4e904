import { getDeepChangedParams, mergeDeep } from 'util/records';
import { StatefulService } from './stateful-service';
import { storage } from './storage';

/** A stateful service that keeps over restarts what differs from its defaults. */
export abstract class PersistentStatefulService<
  State extends object,
> extends StatefulService<State> {
  static defaultState: object = {};

  static get localStorageKey(): string {
    return `PersistentStatefulService-${this.name}`;
  }

  /** The part of the state that is stored; subclasses drop what belongs to one run. */
  static filter(state: object): object {
    return state;
  }

  static override get initialState(): object {
    const stored = storage.getRecord(this.localStorageKey);
    return this.filter(mergeDeep(this.defaultState, stored) as object);
  }

  /** An override must call this one, or the service is never stored. */
  override init() {
    super.init();
    const owner = this.constructor as typeof PersistentStatefulService;
    this.store.watch(
      () => JSON.stringify(owner.filter(this.state)),
      text => {
        const changes = getDeepChangedParams(owner.defaultState, JSON.parse(text));
        storage.setItem(owner.localStorageKey, JSON.stringify(changes));
      },
    );
  }
}
