import type { MeterDelivery } from 'services/audio/meter-channels';
import { isSeen } from 'shell/client/window';
import type { WindowState } from 'shell/types';
import type { Party } from './service-calls';

interface Window extends Party {
  readonly state: Pick<WindowState, 'visible' | 'minimized'>;
  onClosed(listener: () => void): () => void;
}

/** Shares the worker's sound levels out: each window that can be seen gets those of its own meters. */
export class MeterRelay {
  private readonly channels = new Map<Window, Set<string>>();

  constructor(private readonly worker: Pick<Party, 'send'>) {}

  take(window: Window, channelId: string) {
    const known = this.channels.get(window);
    this.channels.set(window, (known ?? new Set<string>()).add(channelId));
    if (known) return;
    window.onClosed(() => {
      this.endAllOf(window);
      this.channels.delete(window);
    });
  }

  close(channelId: string) {
    for (const own of this.channels.values()) own.delete(channelId);
  }

  /** The window's page has gone, without a word to the worker. */
  endAllOf(window: Window) {
    const own = this.channels.get(window);
    if (!own?.size) return;
    this.worker.send('meter-channels-lost', [...own]);
    own.clear();
  }

  deliver(deliveries: MeterDelivery[]) {
    for (const [window, own] of this.channels) {
      if (!isSeen(window.state)) continue;
      const share = deliveries.filter(([channelId]) => own.has(channelId));
      if (share.length > 0) window.send('meter-levels', share);
    }
  }
}
