import { PropertiesManager } from './properties-manager';

/**
 * For the source `appSourceId` of the app `appId`, which keeps its own data in `appSettings`. Apps can't be
 * loaded yet, so the page keeps the address that it has.
 */
export class PlatformAppManager extends PropertiesManager {
  override readonly denylist = ['url', 'is_local_file', 'local_file'];
  override readonly customUIComponent = 'PlatformAppProperties';
}
