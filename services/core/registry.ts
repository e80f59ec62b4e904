import type { Service } from './service';

/** What services and views need of the window's `ServicesManager`, without importing every service. */
export interface Registry {
  getResource(resourceId: string): unknown;
  getService(name: string): { instance: Service } | undefined;
}

let registry: Registry | null = null;

export function setRegistry(manager: Registry) {
  registry = manager;
  (globalThis as { servicesManager?: Registry }).servicesManager = manager;
}

function getRegistry(): Registry {
  if (!registry) throw new Error('The service registry does not exist yet');
  return registry;
}

/** A service by name, or a helper object by its resource id. */
export function getResource<T>(resourceId: string): T {
  return getRegistry().getResource(resourceId) as T;
}

function findService(name: string): Service {
  const service = getRegistry().getService(name);
  if (!service) throw new Error(`Service not found: ${name}`);
  return service.instance;
}

export const getServiceInstance = <T extends Service>(name: string) => findService(name) as T;

/** The service named like the member (`scenesService` is `ScenesService`), looked up on each read. */
export function Inject(serviceName?: string) {
  return (target: object, key: string) => {
    const name = serviceName ?? key[0].toUpperCase() + key.slice(1);
    Object.defineProperty(target, key, {
      get: () => findService(name),
      configurable: true,
      enumerable: true,
    });
  };
}
