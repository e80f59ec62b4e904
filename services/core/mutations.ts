import { isDevelopment } from 'util/build-mode';
import { packArguments, unpackArguments } from './sent-arguments';
import type { MutationHandler, MutationPayload, Store, StoreModule } from './store';

interface MutationOptions {
  /** The body may touch more of `this` than `state`. */
  unsafe?: boolean;
  /** False: the change stays in the window that commits it. */
  sync?: boolean;
}

type Body = (...args: unknown[]) => unknown;

interface Registration {
  body: Body;
  options: Required<MutationOptions>;
}

interface Mutating {
  /** Undecorated bodies and their options by method name; a subclass adds to its base's. */
  mutationMethods?: Record<string, Registration>;
  /** Store handlers by mutation name. */
  mutations?: Record<string, MutationHandler>;
  _constructorArgs?: unknown[];
}

type OwnerClass = (abstract new (
  ...args: never[]
) => object) & {
  _isHelperFor?: string;
  initialState?: object;
  instance?: unknown;
};

let store: Store | null = null;

export function setStore(attached: Store) {
  store = attached;
}

export function getStore(): Store {
  if (!store) throw new Error('The store is not set');
  return store;
}

const ownerName = (owner: OwnerClass) => owner._isHelperFor ?? owner.name;

const mutationName = (owner: OwnerClass, method: string) =>
  owner._isHelperFor ? `${owner._isHelperFor}.${owner.name}.${method}` : `${owner.name}.${method}`;

/** A body that reads anything but its state and arguments could give another result in another window. */
function guard(context: { state: unknown }, name: string) {
  const refuse = (key: string | symbol): never => {
    throw new Error(
      `Mutation ${name} attempted to access this.${String(key)}. To ensure mutations can safely execute in any context, mutations are restricted to only accessing this.state and their arguments.`,
    );
  };
  return new Proxy(context, {
    get: (target, key) => (key === 'state' ? target.state : refuse(key)),
    set: (target, key, value) => {
      if (key !== 'state') refuse(key);
      target.state = value;
      return true;
    },
  });
}

/** The part of a service that a mutation body may use; needs no instance of the service. */
function stateOf(entry: string) {
  return {
    get state() {
      return getStore().state[entry];
    },
    set state(value: unknown) {
      getStore().replace(entry, value);
    },
  };
}

function createHandler(owner: OwnerClass, method: string, registration: Registration) {
  const name = mutationName(owner, method);
  const { body, options } = registration;
  const service = owner._isHelperFor ? null : stateOf(owner.name);
  const guardedService = service && guard(service, name);
  return (payload: MutationPayload) => {
    const { constructorArgs } = payload;
    const args = unpackArguments(payload);
    if (service && !options.unsafe) {
      body.apply(isDevelopment() ? guardedService : service, args);
      return;
    }
    const context = service
      ? owner.instance
      : new (owner as new (...args: unknown[]) => { state: unknown })(...(constructorArgs ?? []));
    const guarded = !options.unsafe && isDevelopment();
    body.apply(guarded ? guard(context as { state: unknown }, name) : context, args);
  };
}

function own<K extends 'mutationMethods' | 'mutations'>(target: Mutating, table: K) {
  if (!Object.hasOwn(target, table)) target[table] = { ...target[table] } as Mutating[K];
  return target[table] as NonNullable<Mutating[K]>;
}

function register(owner: OwnerClass, method: string, registration: Registration) {
  const target = owner.prototype as Mutating;
  const name = mutationName(owner, method);
  own(target, 'mutationMethods')[method] = registration;
  own(target, 'mutations')[name] = createHandler(owner, method, registration);

  function commit(this: Mutating, ...args: unknown[]) {
    const payload: MutationPayload = packArguments(args);
    if (this._constructorArgs) payload.constructorArgs = this._constructorArgs;
    if (!registration.options.sync) payload.__storeSyncIgnore = true;
    getStore().commit(name, payload);
  }
  Object.defineProperty(target, method, { value: commit, configurable: true, writable: true });
}

/**
 * Marks a method as a named change of the state. Calling it commits the change, which every window
 * then repeats; it returns nothing.
 */
export function mutation(options: MutationOptions = {}) {
  return (target: object, method: string, descriptor: PropertyDescriptor) => {
    register(target.constructor as OwnerClass, method, {
      body: descriptor.value as Body,
      options: { unsafe: false, sync: true, ...options },
    });
    return Object.getOwnPropertyDescriptor(target, method);
  };
}

/** Registers the mutations of the base under the subclass's own name. */
export function inheritMutations(owner: OwnerClass) {
  const target = owner.prototype as Mutating;
  const inherited = (Object.getPrototypeOf(target) as Mutating).mutationMethods ?? {};
  for (const [method, registration] of Object.entries(inherited)) {
    if (!Object.hasOwn(target, method)) register(owner, method, registration);
  }
}

/** `inheritMutations` as a class marker. */
export const InheritMutations = () => (owner: OwnerClass) => inheritMutations(owner);

export function getModule(owner: OwnerClass): StoreModule {
  const prefix = `${ownerName(owner)}.`;
  const handlers = Object.entries((owner.prototype as Mutating).mutations ?? {});
  return {
    state: owner._isHelperFor ? null : structuredClone(owner.initialState ?? {}),
    mutations: Object.fromEntries(handlers.filter(([name]) => name.startsWith(prefix))),
  };
}
