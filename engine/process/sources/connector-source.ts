import { connectorSize } from 'engine/protocol';
import type { Bitmap } from '../compositor/bitmap';
import type { Surface } from '../compositor/compositor';
import { fitted } from '../compositor/layers';
import { planarLength } from '../compositor/planar-length';
import type { GuestPlayer } from '../guests/connector';
import type { PieceHeader, TrackKind } from '../guests/track-format';
import { toEngineTime } from '../pages/browser-time';
import type { EngineTime, SoundSink } from '../parts';
import type { PictureSource, SourceTools } from './source';

/** Pictures arrive unevenly: of two that come between two frames, the second waits for the next. */
const mostWaiting = 2;
/** The first of the two is left out once it is this old, or the guest would stay late for good. */
const longestWaitMs = 45;

interface ArrivedPicture extends PieceHeader {
  planes: Uint8Array;
  time: EngineTime;
}

/** A guest. The media server changes the size of the picture, so it is fitted into one that stays. */
export class ConnectorSource implements PictureSource, GuestPlayer {
  private waiting: ArrivedPicture[] = [];
  private bitmap: Bitmap | null = null;
  private surface: Surface | null = null;
  private sink: SoundSink | null = null;
  private lastFrame: EngineTime = 0;
  private readonly leave: () => void;

  constructor(private readonly tools: SourceTools) {
    tools.setSize(connectorSize.width, connectorSize.height, true);
    this.leave = tools.receiveGuests(this);
  }

  update() {}

  play(kind: TrackKind, header: PieceHeader, data: Uint8Array) {
    const { width, height, epochMs } = header;
    if (kind === 'audio') {
      this.sink ??= this.tools.openConversation();
      // The samples must begin at a multiple of their size.
      this.sink.write(new Float32Array(new Uint8Array(data).buffer), toEngineTime(epochMs));
    } else if (data.length === planarLength(width, height)) {
      this.waiting.push({ ...header, planes: data, time: performance.now() });
      if (this.waiting.length > mostWaiting) this.waiting.shift();
    }
  }

  clear(kind: TrackKind) {
    if (kind === 'audio') {
      this.sink?.close();
      this.sink = null;
      return;
    }
    this.waiting = [];
    this.bitmap?.release();
    this.bitmap = null;
    if (this.surface) this.tools.compositor.releaseSurface(this.surface);
    this.surface = null;
  }

  picture(time: EngineTime) {
    if (time !== this.lastFrame) this.takeNext(time);
    this.lastFrame = time;
    const { bitmap } = this;
    const { width, height } = connectorSize;
    if (!bitmap || (bitmap.width === width && bitmap.height === height)) return bitmap;
    const { compositor } = this.tools;
    this.surface ??= compositor.createSurface(width, height);
    compositor.compose(this.surface, [fitted(bitmap, connectorSize)], { background: 0 });
    return this.surface.bitmap;
  }

  close() {
    this.leave();
    this.clear('audio');
    this.clear('video');
  }

  private takeNext(time: EngineTime) {
    const { waiting } = this;
    if (waiting.length > 1 && time - waiting[0].time > longestWaitMs) waiting.shift();
    const next = waiting.shift();
    if (!next) return;
    const { width, height, planes, isBt601 } = next;
    const { compositor } = this.tools;
    const { memory } = compositor;
    // First: without it, a new bitmap would show whatever lies there.
    const address = memory.allocate(planes.length + 64);
    try {
      if (this.bitmap?.width !== width || this.bitmap.height !== height) {
        const created = compositor.createBitmap(width, height);
        this.bitmap?.release();
        this.bitmap = created;
      }
      memory.bytes(address, planes.length).set(planes);
      compositor.unfold(address, this.bitmap, { isBt601 });
    } finally {
      memory.release(address);
    }
  }
}
