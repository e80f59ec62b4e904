import { join } from 'node:path';
import { $t } from 'services/i18n';
import { getSharedResource } from 'services/utils/shared-resource';
import { getStartRecord } from 'shell/client/ipc';
import { PropertiesManager } from './properties-manager';

/** For everything that has no manager of its own. */
export class DefaultManager extends PropertiesManager {
  override init() {
    if (['game_capture', 'screen_capture'].includes(this.obsSource.id)) {
      this.setupAutomaticGameCapture();
    }
  }

  /** At each start again, since the texts follow the language. */
  private setupAutomaticGameCapture() {
    const { userData } = getStartRecord().paths;
    const placeholder = getSharedResource('capture-placeholder.png');
    const waiting = $t('Looking for a game to capture');
    this.obsSource.update({
      auto_capture_rules_path: join(userData, 'game_capture_list.json'),
      auto_placeholder_image: placeholder,
      auto_placeholder_message: waiting,
      window_placeholder_image: placeholder,
      window_placeholder_waiting_message: waiting,
      window_placeholder_missing_message: $t('Specified window is not a game'),
      capture_overlays: this.obsSource.settings.capture_overlays ?? true,
    });
  }
}
