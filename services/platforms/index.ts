import type { PlatformName } from './platform-names';

export * from './platform-names';

export interface PlatformServiceInterface {
  /** Only Twitch answers this. */
  fetchStreamKey?(): Promise<string>;
  /** Whether the main window may show the live dock. */
  liveDockEnabled?: boolean;
}

/** No platform has a service while nobody can log in. */
export function getPlatformService(_platform: PlatformName): PlatformServiceInterface | undefined {
  return undefined;
}
