import { vault } from 'services/secrets/vault';
import { getDeepChangedParams, mergeDeep } from 'util/records';
import { StatefulService } from './stateful-service';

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
    const stored = vault.read(this.localStorageKey, this.secretFields);
    return this.filter(mergeDeep(this.defaultState, stored) as object);
  }

  /** An override must call this one, or the service is never stored. */
  override init() {
    super.init();
    const owner = this.constructor as typeof PersistentStatefulService;
    const save = (text: string) => {
      const changes = getDeepChangedParams(owner.defaultState, JSON.parse(text));
      vault.write(owner.localStorageKey, changes, owner.secretFields);
    };
    const { value } = this.store.watch(() => JSON.stringify(this.toStored()), save);
    if (vault.hasPlainSecrets(owner.localStorageKey, owner.secretFields)) save(value);
  }

  protected toStored(): object {
    return (this.constructor as typeof PersistentStatefulService).filter(this.state);
  }
}
