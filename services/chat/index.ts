import { Service } from 'services/core';
import type { Point } from 'util/item-geometry';

/** The chat of the user's platform as a page in the dock. No platform has one yet, so nothing shows. */
export class ChatService extends Service {
  mountChat(_windowId: string) {}

  unmountChat() {}

  setChatBounds(_position: Point, _size: Point) {}

  refreshChat() {}

  showMultistreamChatWindow() {}
}
