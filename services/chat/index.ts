import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { WindowsService } from 'services/windows';
import type { Point } from 'util/item-geometry';

/** The chat of the user's platform as a page in the dock. No platform has one yet, so nothing shows. */
export class ChatService extends Service {
  @Inject() private windowsService!: WindowsService;

  mountChat(_windowId: string) {}

  unmountChat() {}

  setChatBounds(_position: Point, _size: Point) {}

  refreshChat() {}

  showMultistreamChatWindow() {
    this.windowsService.createOneOffWindow(
      {
        componentName: 'MultistreamChatInfo',
        title: $t('Multichat Platform Support'),
        size: { width: 748, height: 635, minWidth: 748, minHeight: 635 },
      },
      'MultistreamChatInfo',
    );
  }
}
