import { getIpc } from 'shell/client/ipc';
import { v4 as uuid } from 'uuid';
import type { VolmeterData } from './records';

/** Levels with the channel that they are for. A batch of them is one message. */
export type MeterDelivery = [channelId: string, data: VolmeterData];

/**
 * The worker's end of the roads on which levels reach the meters. They pass by the state, which would
 * tell every window of them twenty times a second; the main process knows whose each channel is.
 */
export class MeterChannels {
  /** The source of each channel. */
  private readonly sources = new Map<string, string>();

  /** Channels end with their window. */
  listen() {
    getIpc().on('meter-channels-lost', (channelIds: string[]) => {
      for (const channelId of channelIds) this.sources.delete(channelId);
    });
  }

  open(sourceId: string): string {
    const channelId = uuid();
    this.sources.set(channelId, sourceId);
    return channelId;
  }

  close(sourceId: string, channelId: string) {
    if (this.sources.get(channelId) !== sourceId) return;
    this.sources.delete(channelId);
    getIpc().send('meter-channel-close', channelId);
  }

  post(batch: VolmeterData[]) {
    const levels = new Map(batch.map(data => [data.sourceName, data]));
    const deliveries = [...this.sources].flatMap(([channelId, sourceId]): MeterDelivery[] => {
      const data = levels.get(sourceId);
      return data ? [[channelId, data]] : [];
    });
    if (deliveries.length > 0) getIpc().send('meter-levels', deliveries);
  }
}
