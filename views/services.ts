import type * as registry from 'app-services';
import { getResource, type Service } from 'services/core';

type ServicesByName = {
  [Name in keyof typeof registry as (typeof registry)[Name] extends abstract new (
    ...args: never[]
  ) => Service
    ? Name
    : never]: (typeof registry)[Name] extends abstract new (
    ...args: never[]
  ) => infer Instance
    ? Instance
    : never;
};

/** Every service by its name: reading is local, methods run in the worker. */
export const Services = new Proxy({} as ServicesByName, {
  get: (_target, name: string) => getResource(name),
});
