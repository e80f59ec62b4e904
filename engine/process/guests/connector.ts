import type { Handle } from 'engine/protocol';
import type { Picture } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { Model } from '../model';
import type { PageBrowser } from '../pages/page-browser';
import type { EngineTime, SoundInputs, Tell } from '../parts';
import { ConnectorPage } from './connector-page';
import { PictureProducer, type Producer, SoundProducer } from './producers';
import type { PieceHeader, TrackKind } from './track-format';
import type { TrackLink, TrackServer } from './track-server';

/** Taken at the beat of the canvas, a camera's pictures would wait, and some would be missed. */
const cameraLookMs = 5;

/** A source in which a guest plays. */
export interface GuestPlayer {
  play(kind: TrackKind, header: PieceHeader, data: Uint8Array): void;
  /** Nothing of that track may be seen or heard any more. */
  clear(kind: TrackKind): void;
}

interface Consumer {
  source: Handle;
  kind: TrackKind;
  link: TrackLink;
}

interface ConnectorOptions {
  model: Model;
  browser: PageBrowser;
  compositor: Compositor;
  sound: SoundInputs;
  tell: Tell;
  secret: string;
  pictureOfInput(source: Handle, time: EngineTime): Picture | null;
  /** Other sources are sent than before. */
  onProducersChanged(): void;
}

/**
 * The guests' connection: one device and one transport each way, for all connector sources. The page
 * does the calls in their order. Which track plays where is decided here, when a call arrives, so that
 * a slow page never keeps a guest in a source, or a webcam open.
 */
export class Connector {
  /** By the handles of their sources. */
  readonly players = new Map<Handle, GuestPlayer>();
  private page: ConnectorPage | null = null;
  /** By the ids of the remote producers. */
  private readonly consumers = new Map<string, Consumer>();
  /** By the ids that the filters name. */
  private readonly producers = new Map<string, Producer>();
  private cameraTimer?: NodeJS.Timeout;

  constructor(private readonly options: ConnectorOptions) {}

  /** Calls run in their order, whichever source gets them. */
  async call(source: Handle, name: string, argument: string): Promise<string> {
    if (!this.page && name.startsWith('func_stop_')) return '';
    this.page ??= this.openPage();
    return this.page.call(name, argument, this.route(this.page.tracks, source, name, argument));
  }

  /** Finds the source of each producer's filter, and gives those whose pictures are sent. */
  followFilters(): (Handle | null)[] {
    for (const producer of this.producers.values()) producer.follow(this.options.model);
    if (this.pictureProducers.some(({ isCamera }) => isCamera)) {
      this.cameraTimer ??= setInterval(() => this.sendCameras(), cameraLookMs);
    } else {
      clearInterval(this.cameraTimer);
      this.cameraTimer = undefined;
    }
    return this.pictureProducers.map(({ source }) => source);
  }

  sendPictures(pictureOf: (source: Handle | null) => Picture | null, time: EngineTime) {
    for (const producer of this.pictureProducers) {
      if (!producer.isCamera) producer.offer(pictureOf, time);
    }
  }

  /** The next call begins with a new page. */
  close() {
    this.page?.close();
    this.page = null;
    this.stopConsumers();
    this.stopProducers();
  }

  private get pictureProducers() {
    return [...this.producers.values()].filter(producer => producer instanceof PictureProducer);
  }

  private sendCameras() {
    const now = performance.now();
    for (const producer of this.pictureProducers) {
      if (producer.isCamera)
        producer.offer(source => this.options.pictureOfInput(source!, now), now);
    }
  }

  /** Gives the path of the track that the call begins. */
  private route(tracks: TrackServer, source: Handle, name: string, argument: string) {
    const kind = name.includes('_audio_') ? 'audio' : 'video';
    switch (name) {
      case 'func_audio_consumer_response':
      case 'func_video_consumer_response':
        return this.addConsumer(tracks, JSON.parse(argument).producerId, source, kind);
      case 'func_create_audio_producer':
      case 'func_create_video_producer':
        return this.addProducer(tracks, JSON.parse(argument).id, kind);
      case 'func_stop_consumer':
        this.stopConsumers(id => id === argument);
        break;
      case 'func_stop_producer':
        this.stopProducers(id => id === argument);
        break;
      case 'func_create_receive_transport':
      case 'func_stop_receiver':
        this.stopConsumers();
        break;
      case 'func_create_send_transport':
      case 'func_stop_sender':
        this.stopProducers();
    }
    return '';
  }

  private openPage() {
    const { browser, secret, tell } = this.options;
    const script = new URL(/* @vite-ignore */ './connector-page/script.js', import.meta.url);
    return new ConnectorPage(browser, secret, script, reason => {
      this.close();
      tell({ report: 'log', level: 'error', message: `The guests' connector is lost: ${reason}` });
      tell({ report: 'connector-lost' });
    });
  }

  private addConsumer(tracks: TrackServer, id: string, source: Handle, kind: TrackKind) {
    this.stopConsumers((other, it) => other === id || (it.source === source && it.kind === kind));
    const link = tracks.receive((...piece) => this.players.get(source)?.play(kind, ...piece));
    this.consumers.set(id, { source, kind, link });
    return link.path;
  }

  private addProducer(tracks: TrackServer, id: string, kind: TrackKind) {
    const { sound, compositor } = this.options;
    const link = tracks.send();
    this.producers.get(id)?.close();
    this.producers.set(
      id,
      kind === 'audio'
        ? new SoundProducer(id, link, sound)
        : new PictureProducer(id, link, compositor),
    );
    this.options.onProducersChanged();
    return link.path;
  }

  private stopConsumers(isMeant: (id: string, consumer: Consumer) => boolean = () => true) {
    for (const [id, consumer] of this.consumers) {
      if (!isMeant(id, consumer)) continue;
      this.consumers.delete(id);
      consumer.link.close();
      this.players.get(consumer.source)?.clear(consumer.kind);
    }
  }

  private stopProducers(isMeant: (id: string) => boolean = () => true) {
    for (const [id, producer] of this.producers) {
      if (!isMeant(id)) continue;
      this.producers.delete(id);
      producer.close();
    }
    this.options.onProducersChanged();
  }
}
