import { getResource } from 'services/core';
import type { ServicesByName } from 'services/services-by-name';

/** Every service by its name: reading is local, methods run in the worker. */
export const Services = new Proxy({} as ServicesByName, {
  get: (_target, name: string) => getResource(name),
});
