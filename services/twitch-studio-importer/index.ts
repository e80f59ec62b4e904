import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';

/** Will make collections of the scenes of Twitch Studio. It reads nothing yet, and tells the user so. */
export class TwitchStudioImporterService extends Service {
  @Inject() private messageBoxesService!: MessageBoxesService;

  async import() {
    const message = $t('This version cannot import scenes yet.');
    await this.messageBoxesService.show({ message, windowId: 'child' });
  }
}
