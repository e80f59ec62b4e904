import type { PropertiesManagerSettings } from '../records';
import { DefaultManager } from './default-manager';

/** For an image that shows the `activeIcon` of a `folder` of icons. */
export class IconLibraryManager extends DefaultManager {
  override applySettings(patch: PropertiesManagerSettings) {
    super.applySettings(patch);
    const { activeIcon: file } = patch;
    if (!file || file === this.obsSource.settings.file) return;
    this.obsSource.update({ file });
    this.handleSettingsChange({ file });
  }
}
