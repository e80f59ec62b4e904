import type { Subscription } from 'rxjs';
import type { Consumer } from './consumer';
import { MediasoupEntity } from './mediasoup-entity';
import type { ConsumerTrackEvent, TrackKind } from './records';

interface GuestTrackOptions {
  kind: TrackKind;
  /** The id of the remote producer. */
  trackId: string;
  socketId: string;
  streamId: string;
  transportId?: string;
  sourceId?: string;
}

/** The more guests, the smaller the picture of each. */
const spatialLayerFor = (guests: number) => (guests <= 1 ? 2 : guests <= 3 ? 1 : 0);
const temporalLayer = 2;

/** A guest's sound or picture in one source. */
export class GuestTrack extends MediasoupEntity {
  consumerId?: string;
  private subscription?: Subscription;

  constructor(
    readonly options: GuestTrackOptions,
    private readonly consumer: Consumer,
  ) {
    super(options.sourceId);
  }

  /** Settled when the track plays, or is destroyed. */
  async connect() {
    const answer = new Promise<ConsumerTrackEvent | null>(resolve => {
      this.subscription = this.guestCamService.webrtcEvent.subscribe(event => {
        if (event.type !== 'consumerTrack' || event.data.producerId !== this.options.trackId)
          return;
        resolve(event);
      });
      this.subscription.add(() => resolve(null));
    });
    this.requestTrack();
    const event = await answer;
    this.subscription?.unsubscribe();
    if (event) await this.playTrack(event);
  }

  requestTrack() {
    const { socketId, streamId, trackId, transportId, kind } = this.options;
    this.tellServer('getConsumerTrack', {
      socketId,
      streamId,
      producerId: trackId,
      consumerTransportId: transportId,
      rtpCapabilities: this.guestCamService.auth?.rtpCapabilities,
      // Or its first key frame would come before anybody can take it.
      paused: kind === 'video',
    });
  }

  async playTrack({ data }: ConsumerTrackEvent) {
    const { consumer } = this;
    const { socketId, streamId, trackId: producerId } = this.options;
    this.consumerId = data.id;
    // The consumer's turn: a guest who leaves now must not leave the transport half connected.
    await consumer.withMutex(async () => {
      if (this.destroyed) return;
      const result = await this.makeObsRequest(`func_${data.kind}_consumer_response`, data);
      if (data.paused) {
        this.tellServer('resumeConsumerTrack', {
          socketId,
          streamId,
          producerId,
          consumerId: data.id,
        });
      }
      if (result.connect_params && !consumer.transportConnected) {
        await consumer.connectTransport(result.connect_params);
      }
    });
    this.setConsumerPreferredLayers();
  }

  setConsumerPreferredLayers() {
    const { consumerId } = this;
    const { kind, socketId, streamId } = this.options;
    if (kind !== 'video' || !consumerId) return;
    const spatialLayer = spatialLayerFor(this.consumer.guests.length);
    this.tellServer('setConsumerPreferredLayers', {
      socketId,
      streamId,
      consumerId,
      preferredLayers: { spatialLayer, temporalLayer },
    });
  }

  override destroy() {
    this.subscription?.unsubscribe();
    this.stopInPlugin('func_stop_consumer', this.options.trackId);
    super.destroy();
  }
}
