import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type {
  Change,
  DisplayState,
  InputState,
  Report,
  Settings,
  SourceState,
} from 'engine/protocol';
import type { WebSocket } from 'ws';
import { compileCompositor } from '../compositor/compositor.fixture';
import { Cameras } from '../devices/cameras';
import { drawing } from '../drawing/drawing';
import { mediaHere } from '../media/media-streams';
import type { ComposedPicture, EngineTime, PictureConsumer, Shares, SoundInputs } from '../parts';
import { connectPage, type SentPicture, watchDisplay } from '../previews/page.fixture';
import { PicturesSide } from '.';
import { context, display, type ItemPart, input, program, scene } from './records.fixture';

/** The pictures side with a studio around it that is as small as can be. */
export class TestStudio {
  readonly reports: Report[] = [];
  /** Of the inputs in the program, as a transition has changed them. */
  readonly shares: Shares[] = [];
  readonly soundOf = new Map<number, { samples: number; peak: number }>();
  readonly wanted = new Set<string>();
  /** An encoder has taken a first picture of the first canvas. */
  hasBegun = false;
  readonly given: Omit<ComposedPicture, 'i420'>[] = [];
  /** The latest picture of the virtual camera, its brightness first. */
  cameraPicture = new Uint8Array();
  private readonly folder = mkdtempSync(join(tmpdir(), 'studio-'));
  private pictures!: PicturesSide;
  private sockets: WebSocket[] = [];

  /** With a sound side of its own, the test tells that of each change too. */
  static async open(
    testDevices?: Record<string, string[]>,
    sound?: SoundInputs,
    cameras = new Cameras(testDevices),
  ): Promise<TestStudio> {
    const studio = new TestStudio();
    studio.pictures = await PicturesSide.open({
      start: { secret: 'secret', userDataFolder: studio.folder, testDevices },
      tell: report => studio.reports.push(report),
      sound: sound ?? studio.sound,
      outputs: studio.outputs,
      compositor: await compileCompositor(),
      drawing,
      openMedia: mediaHere,
      cameras,
    });
    studio.apply(context(1, 320, 180, 30));
    return studio;
  }

  private readonly sound: SoundInputs = {
    open: handle => {
      const heard = this.soundOf.get(handle) ?? { samples: 0, peak: 0 };
      this.soundOf.set(handle, heard);
      return {
        write(samples) {
          heard.samples += samples.length / 2;
          for (const sample of samples) heard.peak = Math.max(heard.peak, Math.abs(sample));
        },
        flush() {},
        close() {},
      };
    },
    openConversation: handle => this.sound.open(handle),
    setHeard: (_handles, _keptOut, shares) => this.shares.push(shares),
    tap: () => () => {},
  };

  private readonly outputs: PictureConsumer = {
    wants: (contextId, mode) => this.wanted.has(`${contextId} ${mode}`),
    misses: contextId => contextId === 1 && this.hasBegun,
    onPicture: ({ i420, ...picture }) => {
      if (picture.mode === 'camera') this.cameraPicture = i420.slice();
      this.given.push(picture);
    },
  };

  /** That were due so far. */
  get frames(): number {
    return this.pictures.counts.total;
  }

  /** Frames of the first canvas that were left out so far. */
  get skipped(): number {
    return this.pictures.counts.skipped.get(1) ?? 0;
  }

  apply(...changes: Change[]) {
    this.pictures.apply(changes);
  }

  put(handle: number, state: SourceState, madeAt?: EngineTime) {
    this.pictures.apply([{ op: 'put-source', handle, state }], madeAt);
  }

  input(handle: number, type: string, settings: Settings, more: Partial<InputState> = {}) {
    this.put(handle, input(type, settings, { name: `${type}_${handle}`, ...more }));
  }

  scene(handle: number, items: ItemPart[]) {
    this.put(handle, scene(items));
  }

  program(handle: number | null, backstage: number[] = [], multipleRendering = false) {
    this.apply(program(handle, { backstage, multipleRendering }));
  }

  /** Opens a display and a page that shows it. Each call of the result gives the next picture. */
  async watch(more: Partial<DisplayState> = {}): Promise<() => Promise<SentPicture>> {
    const name = `display ${this.sockets.length}`;
    this.apply(display({ name, width: 320, height: 180, ...more }));
    const frames: [picture: SentPicture, acknowledge: () => void][] = [];
    let wake = () => {};
    await watchDisplay(this.connect('secret'), name, (...frame) => {
      frames.push(frame);
      wake();
    });
    return async () => {
      while (frames.length === 0) {
        await new Promise<void>(resolve => {
          wake = resolve;
        });
      }
      const [picture, acknowledge] = frames.shift()!;
      acknowledge();
      return picture;
    };
  }

  connect(secret: string, origin?: string): WebSocket {
    const socket = connectPage(this.pictures.previewPort, secret, origin);
    this.sockets.push(socket);
    return socket;
  }

  sizeOf(handle: number) {
    const sizes = this.reports.flatMap(report => (report.report === 'sizes' ? report.sizes : []));
    return sizes.findLast(size => size.handle === handle);
  }

  async close() {
    for (const socket of this.sockets) socket.terminate();
    await this.pictures.close();
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

export type { SentPicture };

export const pixelAt = ({ width, pixels }: SentPicture, x: number, y: number): number[] => [
  ...pixels.subarray((y * width + x) * 4, (y * width + x) * 4 + 3),
];
