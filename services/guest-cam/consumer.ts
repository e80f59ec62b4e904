import { Guest } from './guest';
import { MediasoupEntity } from './mediasoup-entity';
import type { ConsumerCreatedEvent, RemoteProducer } from './records';

/** All that is received: one transport, and a guest for each stream. */
export class Consumer extends MediasoupEntity {
  transportCreated = false;
  transportConnected = false;
  /** In the order of their arrival. */
  guests: Guest[] = [];

  findGuestByStreamId(streamId: string) {
    return this.guests.find(guest => guest.streamId === streamId);
  }

  addGuest(remoteProducer: RemoteProducer) {
    const guest = new Guest(remoteProducer, this);
    this.guests.push(guest);
    guest.connect();
    this.setConsumerPreferredLayers();
  }

  removeGuest(streamId: string) {
    this.findGuestByStreamId(streamId)?.destroy();
    this.guests = this.guests.filter(guest => guest.streamId !== streamId);
    this.setConsumerPreferredLayers();
  }

  setConsumerPreferredLayers() {
    for (const guest of this.guests) guest.videoTrack?.setConsumerPreferredLayers();
  }

  /** Once. After a failure the next call tries again. */
  async createTransport({ data }: ConsumerCreatedEvent) {
    if (this.transportCreated) return;
    await this.withMutex(async () => {
      if (this.transportCreated) return;
      const iceServers = [await this.guestCamService.getTurnConfig()];
      await this.makeObsRequest('func_create_receive_transport', { ...data, iceServers });
      this.transportCreated = true;
    });
  }

  async connectTransport(connectParams: object) {
    this.tellServer('connectReceiveTransport', { ...connectParams });
    await this.makeObsRequest('func_connect_result', 'true');
    this.transportConnected = true;
    this.guestCamService.log('Connected Receive Transport');
  }

  override destroy() {
    for (const guest of this.guests) guest.destroy();
    this.stopInPlugin('func_stop_receiver');
    super.destroy();
  }
}
