import type { Subscription } from 'rxjs';
import { settlesWithin } from 'util/time';
import type { Consumer } from './consumer';
import { GuestTrack } from './guest-track';
import { MediasoupEntity } from './mediasoup-entity';
import {
  answerLimitMs,
  type ConsumerCreatedEvent,
  type RemoteProducer,
  type TrackKind,
} from './records';

/**
 * One stream of a peer, with its tracks on the source that it is assigned to. It waits for the server
 * without the connector's lock, so that a guest who stalls holds up no other.
 */
export class Guest extends MediasoupEntity {
  transportId?: string;
  audioTrack?: GuestTrack;
  videoTrack?: GuestTrack;
  screenshareTrack?: GuestTrack;

  private subscription?: Subscription;
  private signalConsumerCreated!: (event: ConsumerCreatedEvent) => void;
  private readonly consumerCreated = new Promise<ConsumerCreatedEvent>(resolve => {
    this.signalConsumerCreated = resolve;
  });
  /** Counts the assignments: one that is overtaken makes no more tracks. */
  private assignment = 0;

  constructor(
    readonly remoteProducer: RemoteProducer,
    private readonly consumer: Consumer,
  ) {
    super();
  }

  get streamId() {
    return this.remoteProducer.streamId;
  }

  connect() {
    this.subscription = this.guestCamService.webrtcEvent.subscribe(event => {
      if (event.type !== 'consumerCreated' || event.data.streamId !== this.streamId) return;
      void this.onConsumerCreated(event);
    });
    void this.requestConsumer();
  }

  async onConsumerCreated(event: ConsumerCreatedEvent) {
    if (this.transportId) return;
    this.transportId = event.data.id;
    this.signalConsumerCreated(event);
    // The failure is logged, and each assignment tries again.
    await this.consumer.createTransport(event).catch(() => {});
    const { videoId } = this.remoteProducer;
    if (this.isScreenshare && videoId && !this.destroyed) {
      this.makeTrack('video', videoId).requestTrack();
    }
  }

  /** The source that the guest had is empty at once. */
  async setSource(sourceId?: string | null, onPicture?: () => void) {
    const assignment = ++this.assignment;
    this.destroyTracks();
    this.sourceId = sourceId ?? undefined;
    if (!sourceId) return;
    await this.consumer.createTransport(await this.consumerCreated);
    if (assignment === this.assignment) await this.createTracks(onPicture);
  }

  async createTracks(onPicture?: () => void) {
    const { assignment, sourceId } = this;
    const { audioId, videoId } = this.remoteProducer;
    const videoMember = this.isScreenshare ? 'screenshareTrack' : 'videoTrack';
    const tracks = [
      ['audioTrack', 'audio', audioId],
      [videoMember, 'video', videoId],
    ] as const;
    for (const [member, kind, trackId] of tracks) {
      if (!trackId || assignment !== this.assignment) continue;
      const track = this.makeTrack(kind, trackId, sourceId);
      this[member] = track;
      const playing = track
        .connect()
        .then(() => kind === 'video' && !track.destroyed && onPicture?.())
        .catch(error => track.complain(`A guest's ${kind} can't play`, error));
      // The next one doesn't wait for a server that hangs, and what comes late plays all the same.
      await settlesWithin(answerLimitMs, playing);
    }
  }

  override destroy() {
    this.assignment++;
    this.subscription?.unsubscribe();
    this.destroyTracks();
    super.destroy();
  }

  /** A server that hangs may have lost the request: it is made again until the answer comes. */
  private async requestConsumer() {
    for (;;) {
      this.tellServer('createConsumer', this.remoteProducer);
      if ((await settlesWithin(answerLimitMs, this.consumerCreated)) || this.destroyed) return;
      this.guestCamService.log('The media server says nothing about a guest. It is asked again.');
    }
  }

  private get isScreenshare() {
    return this.remoteProducer.type === 'screenshare';
  }

  private makeTrack(kind: TrackKind, trackId: string, sourceId?: string) {
    const { streamId, socketId } = this.remoteProducer;
    const { transportId } = this;
    const options = { kind, trackId, socketId, streamId, transportId, sourceId };
    return new GuestTrack(options, this.consumer);
  }

  private destroyTracks() {
    for (const member of ['audioTrack', 'videoTrack', 'screenshareTrack'] as const) {
      this[member]?.destroy();
      this[member] = undefined;
    }
  }
}
