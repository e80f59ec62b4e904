import { getServiceInstance } from 'services/core';
import type { UsageStatisticsService } from '.';

type Method = (this: unknown, ...args: unknown[]) => unknown;

/** Marks a method whose every call is recorded as a usage event. */
export function track(event: string) {
  return (_target: object, _method: string, descriptor: PropertyDescriptor) => {
    const run = descriptor.value as Method;
    descriptor.value = function (this: unknown, ...args: unknown[]) {
      void getServiceInstance<UsageStatisticsService>('UsageStatisticsService').recordEvent(event);
      return run.apply(this, args);
    };
    return descriptor;
  };
}
