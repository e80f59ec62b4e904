import { Inject, Service } from 'services/core';
import type { StreamingService } from 'services/streaming';
import type { Point } from 'util/item-geometry';

/** The relay that sends one stream on to several destinations. It can't be used yet. */
export class RestreamService extends Service {
  @Inject() private streamingService!: StreamingService;

  /** The user's, once they are loaded. */
  settings?: { enabled: boolean };

  get shouldGoLiveWithRestream() {
    const { views } = this.streamingService;
    return views.isMultiplatformMode || views.isDualOutputMode;
  }

  /** The relay has no chat page yet: these four do nothing. */
  mountChat(_windowId: string) {}

  unmountChat(_windowId: string) {}

  setChatBounds(_position: Point, _size: Point) {}

  refreshChat() {}
}
