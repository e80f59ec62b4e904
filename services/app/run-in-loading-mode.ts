import { getServiceInstance } from 'services/core';
import type { AppService } from '.';

export interface LoadingModeOptions {
  /** Whatever lies over the main window is hidden meanwhile. */
  hideStyleBlockers?: boolean;
}

type Method = (this: unknown, ...args: unknown[]) => unknown;

/** Marks a method that rebuilds what the studio shows, and therefore runs in the loading mode. */
export function RunInLoadingMode(options?: LoadingModeOptions) {
  return <T>(
    _target: object,
    _method: string,
    descriptor: TypedPropertyDescriptor<(...args: never[]) => Promise<T>>,
  ) => {
    const run = descriptor.value as unknown as Method;
    descriptor.value = function (this: unknown, ...args: unknown[]) {
      const appService = getServiceInstance<AppService>('AppService');
      return appService.runInLoadingMode(() => run.apply(this, args), options) as Promise<T>;
    };
    return descriptor;
  };
}
