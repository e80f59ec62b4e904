export const connectorType = 'mediasoupconnector';

/** Every wait for the media server ends after this. */
export const answerLimitMs = 10_000;
/** A lost line takes up to half of that to come back, and a host may have lost theirs too. */
export const returnLimitMs = 60_000;

/** A stream that a peer has announced to the room. It goes back to the server as it came. */
export interface RemoteProducer {
  socketId: string;
  /** The key of a guest everywhere. */
  streamId: string;
  /** "screenshare" for a shared screen. */
  type: string;
  name: string;
  audioId?: string;
  videoId?: string;
}

/** One for each stream: who sends a camera and a screen has two. */
export interface GuestRecord {
  remoteProducer: RemoteProducer;
  sourceId?: string | null;
  showOnStream: boolean;
  /** It has come from the media server and plays in the source. */
  hasPicture: boolean;
  notificationId?: number;
}

export interface GuestCamState {
  /** The user has allowed webcam and microphone to be sent. */
  produceOk: boolean;
  videoSourceId: string;
  audioSourceId: string;
  /** Empty while nothing is shared. */
  screenshareSourceId: string;
  /** Of the user's own room. */
  inviteHash: string;
  /** In the order of their arrival. */
  guests: GuestRecord[];
  /** Of another host's room, while the user is a guest there. */
  joinAsGuestHash: string | null;
  hostName: string | null;
  /** With the host. The server sees to it. */
  maxGuests: number;
}

export interface WebRTCRequest {
  type: string;
  data: object;
}

export interface ConsumerCreatedEvent {
  type: 'consumerCreated';
  /** With the parameters of the receive transport, whose `id` this is. */
  data: { streamId: string; id: string };
}

export interface ConsumerTrackEvent {
  type: 'consumerTrack';
  /** With the parameters of the consumer, whose `id` this is. */
  data: { producerId: string; id: string; kind: TrackKind; paused: boolean };
}

export type WebRTCEvent =
  | { type: 'producerCreated'; data: RemoteProducer }
  | { type: 'consumerDestroyed'; data: { streamId: string } }
  | ConsumerCreatedEvent
  | ConsumerTrackEvent;

export type TrackKind = 'audio' | 'video';

/** What the connector needs the server for before it can go on. */
export interface PluginResult {
  connect_params?: object;
  produce_params?: { transportId: string; kind: TrackKind; rtpParameters: object };
}
