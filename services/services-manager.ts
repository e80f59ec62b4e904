import * as registry from 'app-services';
import { InternalApiClient } from 'services/api/internal-api-client';
import { JsonrpcService } from 'services/api/jsonrpc';
import { ObserveList, Service, type ServiceClass, setRegistry } from 'services/core';
import type { StateReceiver } from 'services/core/replication';
import { getStartRecord } from 'shell/client/ipc';
import { getEnvironment, isDevelopment } from 'util/build-mode';

type AnyClass = (abstract new (
  ...args: never[]
) => object) & {
  _isHelperFor?: string;
  secretFields?: readonly string[];
};

const isClass = (value: unknown): value is AnyClass => typeof value === 'function';

/** Finds every service and helper object of a window by name. */
export class ServicesManager extends Service {
  private services = new Map<string, AnyClass>(
    Object.entries<unknown>(registry).filter((entry): entry is [string, AnyClass] =>
      isClass(entry[1]),
    ),
  );

  private instances = new Map<string, Service>();

  /** Outside the worker: stands for its services. */
  internalApiClient: InternalApiClient | null = null;

  constructor() {
    super();
    setRegistry(this);
    if (isDevelopment() || getEnvironment().TARVO_PRODUCTION_DEBUG) {
      (globalThis as { sm?: ServicesManager }).sm = this;
    }
  }

  /** Must run before the first service is used. */
  override init() {
    if (getStartRecord().windowId !== 'worker') return;
    Service.serviceAfterInit.subscribe(service => this.initObservers(service));
  }

  /** Makes the services of this window proxies of the worker's. */
  connectToWorker(receiver: StateReceiver) {
    Service.setupInitFunction(() => undefined);
    const isRegistered = (name: string) => this.getService(name) !== undefined;
    const client = new InternalApiClient(isRegistered, new JsonrpcService(), receiver);
    this.internalApiClient = client;
    Service.setupProxy(service => client.applyIpcProxy(service));
  }

  getService(name: string): ServiceClass | undefined {
    const found = this.services.get(name);
    return found && !found._isHelperFor ? (found as unknown as ServiceClass) : undefined;
  }

  getInstance(name: string): Service | undefined {
    return this.instances.get(name);
  }

  getResource(resourceId: string): unknown {
    if (resourceId === 'ServicesManager') return this;
    if (this.getService(resourceId)) {
      return this.instances.get(resourceId) ?? this.initService(resourceId);
    }
    const bracket = resourceId.indexOf('[');
    if (bracket < 0) return null;
    return this.getHelper(resourceId.slice(0, bracket), JSON.parse(resourceId.slice(bracket)));
  }

  getHelper(name: string, constructorArgs: unknown[]): object | null {
    const found = this.services.get(name);
    if (!found?._isHelperFor) return null;
    return new (found as unknown as new (...args: unknown[]) => object)(...constructorArgs);
  }

  initService(name: string): Service {
    const service = this.getService(name);
    if (!service) throw new Error(`unknown service: ${name}`);
    const { instance } = service;
    this.instances.set(name, instance);
    return instance;
  }

  /** The classes whose state and mutations every window holds. */
  getStatefulServicesAndMutators(): Map<string, AnyClass> {
    return new Map(
      [...this.services].filter(
        ([, found]) =>
          (found as { initialState?: object }).initialState !== undefined ||
          (found.prototype as { mutations?: object }).mutations !== undefined,
      ),
    );
  }

  /** By the name of each that has any. */
  listSecretFields(): [serviceName: string, fields: readonly string[]][] {
    return [...this.getStatefulServicesAndMutators()]
      .map(([name, { secretFields = [] }]): [string, readonly string[]] => [name, secretFields])
      .filter(([, fields]) => fields.length > 0);
  }

  /** Starts the services that were declared to start after one that has just started. */
  initObservers(observed: Service): Service[] {
    return (ObserveList.instance as ObserveList).observations
      .filter(({ observableServiceName }) => observableServiceName === observed.serviceName)
      .map(({ observerServiceName }) => this.initService(observerServiceName));
  }
}
