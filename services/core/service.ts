import { Subject } from 'rxjs';

// The bases are held by class, so that a subclass never finds its base's instance.
const instances = new Map<object, Service>();

let wrapInstance: (service: Service) => Service = service => service;
let startInstance: (service: Service) => void = service => service.init();

export type ServiceClass<T extends Service = Service> = (new () => T) & {
  readonly instance: T;
  readonly hasInstance: boolean;
};

/** Application logic with one instance a window. Outside the worker the instance is a proxy of the worker's. */
export abstract class Service {
  /** Emits each service when its `init` has run. Worker only. */
  static readonly serviceAfterInit = new Subject<Service>();

  /** Installs what wraps each new instance. */
  static setupProxy(wrap: (service: Service) => Service) {
    wrapInstance = wrap;
  }

  /** Installs what runs on each new instance; the default calls its `init`. */
  static setupInitFunction(start: (service: Service) => void) {
    startInstance = start;
  }

  static get hasInstance(): boolean {
    return instances.has(this);
  }

  static get instance() {
    const existing = instances.get(this);
    if (existing) return existing;
    const created = new (this as unknown as new () => Service)();
    const instance = wrapInstance(created);
    // Held before `init` runs, which may ask for the instance again.
    instances.set(this, instance);
    startInstance(created);
    Service.serviceAfterInit.next(instance);
    return instance;
  }

  /** The name under which other windows address a service. */
  static getResourceId(service: ServiceClass | Service): string {
    return typeof service === 'function' ? service.name : service.serviceName;
  }

  get serviceName(): string {
    return this.constructor.name;
  }

  /** In the worker a call of `actions` runs at once; from a window it doesn't wait for the worker. */
  get actions(): Actions<this> {
    return this as unknown as Actions<this>;
  }

  /** `actions.return`: as `actions`, with a promise of the result. */
  get return(): this {
    return this;
  }

  /** Start-up of the service, in the worker only. */
  init() {}
}

type Awaitable<T> = T extends PromiseLike<unknown> ? T : Promise<T>;

type WithoutAnswer<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => unknown ? (...args: A) => void : T[K];
};

type WithPromise<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => infer R ? (...args: A) => Awaitable<R> : T[K];
};

export type Actions<T> = WithoutAnswer<Omit<T, 'return' | 'actions'>> & {
  return: WithPromise<Omit<T, 'return' | 'actions'>>;
};
