import { getServiceInstance } from 'services/core';
import { ExternalApiLimitsService } from '../external-api-limits';
import type { ExternalApiService } from '.';

/** There is one of the class, which requests name without arguments. */
export function Singleton() {
  return (resourceClass: object) => {
    Object.assign(resourceClass, { isSingleton: true });
  };
}

/** The member holds the internal object that lends whatever the resource doesn't declare. */
export function Fallback() {
  return (target: object, key: string) => {
    Object.defineProperty(target, '_fallback', {
      get() {
        return this[key];
      },
    });
  };
}

/** The public resource named like the member, looked up on each read. */
export function InjectFromExternalApi(resourceName?: string) {
  return (target: object, key: string) => {
    const name = resourceName ?? key[0].toUpperCase() + key.slice(1);
    Object.defineProperty(target, key, {
      get() {
        const api = getServiceInstance<ExternalApiService>('ExternalApiService');
        const resource = api.getResource(name);
        if (!resource) throw new Error(`Resource not found: ${name}`);
        return resource;
      },
    });
  };
}

/** Each call takes that many of the second's call points. */
export function Expensive(costPerSecond?: number, comment?: string) {
  return (target: object, method: string) => {
    const limits = ExternalApiLimitsService.instance as ExternalApiLimitsService;
    limits.markMethodAsExpensive(target.constructor.name, method, costPerSecond, comment);
  };
}
