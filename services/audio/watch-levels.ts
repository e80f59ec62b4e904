import { getServiceInstance } from 'services/core';
import { getIpc } from 'shell/client/ipc';
import type { AudioService } from './index';
import type { MeterDelivery } from './meter-channels';
import type { VolmeterData } from './records';

/** For views: tells each level of a source, until the answer is called. The source need not have sound yet. */
export function watchLevels(sourceId: string, listener: (data: VolmeterData) => void): () => void {
  const { actions } = getServiceInstance<AudioService>('AudioService');
  let ownId: string | null = null;
  const stopListening = getIpc().on('meter-levels', (deliveries: MeterDelivery[]) => {
    for (const [channelId, data] of deliveries) if (channelId === ownId) listener(data);
  });
  const opened = actions.return.subscribeVolmeter(sourceId).then(channelId => {
    ownId = channelId;
    getIpc().send('meter-channel-take', channelId);
    return channelId;
  });
  return () => {
    stopListening();
    void opened.then(channelId => actions.unsubscribeVolmeter(sourceId, channelId));
  };
}
