import type { ConfiguredObject } from 'obs-api';
import type { PropertiesManagerSettings } from '../records';
import { DefaultManager } from './default-manager';
import { IconLibraryManager } from './icon-library-manager';
import { PlatformAppManager } from './platform-app-manager';
import type { PropertiesManager } from './properties-manager';
import { ReplayManager } from './replay-manager';
import { TallylinesManager } from './tallylines-manager';
import { WidgetManager } from './widget-manager';

export { DefaultManager } from './default-manager';
export { PropertiesManager } from './properties-manager';

type ManagerClass = new (
  obsSource: ConfiguredObject,
  settings: PropertiesManagerSettings,
  sourceId?: string,
) => PropertiesManager;

export const PROPERTIES_MANAGER_TYPES: Record<string, ManagerClass | undefined> = {
  default: DefaultManager,
  widget: WidgetManager,
  tallylines: TallylinesManager,
  platformApp: PlatformAppManager,
  replay: ReplayManager,
  iconLibrary: IconLibraryManager,
};

/** A collection of a newer version can name a manager that isn't known here: the default one fills in. */
export function createPropertiesManager(
  type: string,
  ...args: ConstructorParameters<ManagerClass>
): PropertiesManager {
  const manager = new (PROPERTIES_MANAGER_TYPES[type] ?? DefaultManager)(...args);
  manager.init();
  return manager;
}
