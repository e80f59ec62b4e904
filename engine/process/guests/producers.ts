import type { Handle } from 'engine/protocol';
import type { Picture } from '../compositor/bitmap';
import type { Compositor, Surface } from '../compositor/compositor';
import { fitted } from '../compositor/layers';
import type { Model } from '../model';
import type { EngineTime, SoundInputs } from '../parts';
import { createPiece, headerBytes, type TrackKind } from './track-format';
import type { OutgoingLink } from './track-server';

const filterTypes: Record<TrackKind, string[]> = {
  audio: ['mediasoupconnector_afilter'],
  video: ['mediasoupconnector_vfilter', 'mediasoupconnector_vsfilter'],
};

/** They count on being asked once a frame. */
const timedFilters = ['async_delay_filter', 'gpu_delay', 'scroll_filter'];

/** Thirty pictures a second, from a canvas of any rate. */
const leastMsBetween = 28;
/** A still picture is sent again: a guest who comes later, or has lost a packet, needs a new one. */
const mostMsBetween = 190;
const largestPicture = { long: 1920, short: 1080 };
/** A fifth of a second. */
const mostWaitingSoundBytes = 80_000;

/** Hands the page what the source with its filter shows or says. */
export abstract class Producer {
  /** Null while no source has the filter. */
  source: Handle | null = null;

  constructor(
    private readonly id: string,
    private readonly kind: TrackKind,
    protected readonly link: OutgoingLink,
  ) {}

  follow(model: Model) {
    const found = [...model.sources].findLast(
      ([, state]) =>
        state.kind !== 'transition' &&
        state.filters.some(
          ({ type, enabled, settings }) =>
            enabled && settings.producerId === this.id && filterTypes[this.kind].includes(type),
        ),
    );
    this.source = found?.[0] ?? null;
  }

  close() {
    this.link.close();
  }
}

export class SoundProducer extends Producer {
  private endTap: (() => void) | null = null;

  constructor(
    id: string,
    link: OutgoingLink,
    private readonly sound: SoundInputs,
  ) {
    super(id, 'audio', link);
  }

  override follow(model: Model) {
    const before = this.source;
    super.follow(model);
    if (this.source === before) return;
    this.endTap?.();
    this.endTap = this.source === null ? null : this.sound.tap(this.source, it => this.send(it));
  }

  override close() {
    this.endTap?.();
    super.close();
  }

  private send(samples: Float32Array) {
    if (this.link.waiting > mostWaitingSoundBytes) return;
    const piece = createPiece({ length: samples.byteLength, epochMs: Date.now() });
    new Float32Array(piece, headerBytes).set(samples);
    this.link.write(piece);
  }
}

export class PictureProducer extends Producer {
  /** Its source has a beat of its own, and can be asked between the frames of the canvas. */
  isCamera = false;
  private surface: Surface | null = null;
  private piece?: ArrayBuffer;
  private sent = { time: Number.NEGATIVE_INFINITY, version: 0 };

  constructor(
    id: string,
    link: OutgoingLink,
    private readonly compositor: Compositor,
  ) {
    super(id, 'video', link);
  }

  override follow(model: Model) {
    super.follow(model);
    const state = this.source === null ? undefined : model.sources.get(this.source);
    this.isCamera =
      state?.kind === 'input' &&
      state.type === 'dshow_input' &&
      !state.filters.some(({ type }) => timedFilters.includes(type));
  }

  /** A picture that the page isn't ready for is left out. */
  offer(pictureOf: (source: Handle | null) => Picture | null, time: EngineTime) {
    const { link, sent, compositor } = this;
    if (time - sent.time < leastMsBetween || link.waiting > 0) return;
    const picture = pictureOf(this.source);
    // Once a source is gone, guests see black and not its last picture.
    const surface = picture ? this.surfaceFor(picture) : this.surface;
    if (!surface) return;
    const { bitmap } = surface;
    compositor.compose(surface, picture ? [fitted(picture, bitmap)] : [], { planar: true });
    if (bitmap.version === sent.version && time - sent.time < mostMsBetween) return;

    const planes = compositor.planarBytes(surface);
    const { width, height, version } = bitmap;
    const epochMs = Date.now() - (performance.now() - time);
    const header = { length: planes.length, width, height, epochMs, isBt601: surface.isBt601 };
    this.piece = createPiece(header, this.piece);
    new Uint8Array(this.piece, headerBytes).set(planes);
    link.write(this.piece);
    this.sent = { time, version };
  }

  override close() {
    if (this.surface) this.compositor.releaseSurface(this.surface);
    super.close();
  }

  private surfaceFor(picture: Picture): Surface {
    const sides = [picture.width, picture.height];
    const { long, short } = largestPicture;
    const scale = Math.min(1, long / Math.max(...sides), short / Math.min(...sides));
    const [width, height] = sides.map(side => Math.max(2, Math.round((side * scale) / 2) * 2));
    const { surface, compositor } = this;
    if (surface?.bitmap.width === width && surface.bitmap.height === height) return surface;
    // WebRTC takes a picture that says nothing for BT.601.
    const created = compositor.createSurface(width, height, { isBt601: true });
    if (surface) compositor.releaseSurface(surface);
    this.surface = created;
    return created;
  }
}
