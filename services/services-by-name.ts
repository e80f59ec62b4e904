import type * as registry from 'app-services';
import type { Service } from 'services/core';

/** The services of `app-services.ts`, without the helper classes. */
export type ServicesByName = {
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
