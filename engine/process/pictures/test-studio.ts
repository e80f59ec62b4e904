/*
 * Runs a `PicturesSide` with sound and outputs that take notes instead of playing or encoding, so
 * that tests can drive it and look at what came out. Changes go in through `apply`, also by way of
 * `put`, `input`, `scene` and `program`, which fill in defaults. What comes out gathers in the
 * public arrays and maps, while `wanted` is for the test to fill. Instances must come from `open`,
 * since only that sets `pictures`, which `apply` and `connect` need.
 */
import type {
  Change,
  DisplayState,
  InputState,
  ItemState,
  Report,
  Settings,
  SourceState,
  VideoInfo,
} from 'engine/protocol';
import { WebSocket } from 'ws';
import { compileCompositor } from '../compositor/test-compositor';
import type { ComposedPicture, Outputs, SoundSide } from '../parts';
import { decodePicture } from '../sources/decode-picture';
import { PicturesSide } from '.';

export interface SentPicture {
  width: number;
  height: number;
  time: number;
  pixels: Buffer;
}

const video: VideoInfo = {
  fpsNum: 30,
  fpsDen: 1,
  baseWidth: 320,
  baseHeight: 180,
  outputWidth: 320,
  outputHeight: 180,
  outputFormat: 1,
  colorspace: 2,
  range: 2,
  scaleType: 3,
  fpsType: 1,
};

/** The pictures side with a studio around it that is as small as can be. */
export class TestStudio {
  readonly reports: Report[] = [];
  readonly heard: ReadonlySet<number>[] = [];
  /**
   * By source handle. Counts and peaks add up over the whole life of the studio, also when a
   * handle is opened again.
   */
  readonly soundOf = new Map<number, { samples: number; peak: number }>();
  /**
   * Entries are a context id, a space and a mode, as `wants` puts them together; while it is
   * empty, no output wants pictures.
   */
  readonly wanted = new Set<string>();
  readonly given: Omit<ComposedPicture, 'i420'>[] = [];
  private pictures!: PicturesSide;
  private sockets: WebSocket[] = [];

  static async open(testDevices?: Record<string, string[]>): Promise<TestStudio> {
    const studio = new TestStudio();
    studio.pictures = await PicturesSide.open({
      start: { secret: 'secret', userDataFolder: '/nowhere', testDevices },
      tell: report => studio.reports.push(report),
      sound: studio.sound,
      outputs: studio.outputs,
      compositor: await compileCompositor(),
      readPicture: decodePicture,
    });
    // Has to follow the opening, as `apply` reaches into `pictures`. The id 1 is the context that
    // scene items and displays get below unless a test names another.
    studio.apply({ op: 'put-context', state: { contextId: 1, video } });
    return studio;
  }

  private readonly sound: SoundSide = {
    open: handle => {
      const heard = this.soundOf.get(handle) ?? { samples: 0, peak: 0 };
      this.soundOf.set(handle, heard);
      return {
        write(samples) {
          // Two values, one for each channel, count as one sample: a write of 960 values adds 480.
          // The peak is taken over both channels together.
          heard.samples += samples.length / 2;
          for (const sample of samples) heard.peak = Math.max(heard.peak, Math.abs(sample));
        },
        flush() {},
        close() {},
      };
    },
    setHeard: handles => this.heard.push(handles),
    apply() {},
    listen: () => () => {},
    devices: async () => ({ inputAudio: [], outputAudio: [] }),
    close() {},
  };

  private readonly outputs: Outputs = {
    apply() {},
    wants: (contextId, mode) => this.wanted.has(`${contextId} ${mode}`),
    // Leaves out the `i420` data, so a long run keeps only the small facts about each picture.
    onPicture: ({ i420: _, ...picture }) => this.given.push(picture),
    onSkipped() {},
    figures: () => ({
      droppedFrames: 0,
      droppedPercentage: 0,
      bandwidth: 0,
      encodedFrames: new Map(),
      skippedFrames: new Map(),
    }),
    end: async () => {},
  };

  apply(...changes: Change[]) {
    this.pictures.apply(changes);
  }

  put(handle: number, state: SourceState) {
    this.apply({ op: 'put-source', handle, state });
  }

  /**
   * `more` is spread last and so wins over every default, even over the name and type made from
   * the arguments.
   */
  input(handle: number, type: string, settings: Settings, more: Partial<InputState> = {}) {
    this.put(handle, {
      kind: 'input',
      name: `${type}_${handle}`,
      type,
      settings,
      muted: false,
      volume: 1,
      audioMixers: 255,
      monitoringType: 0,
      forceMono: false,
      syncOffsetMs: 0,
      deinterlaceMode: 0,
      deinterlaceFieldOrder: 0,
      filters: [],
      ...more,
    });
  }

  /**
   * Items get the ids 1, 2, 3 by their position, so a changed order changes the ids unless the
   * test gives its own.
   */
  scene(handle: number, items: (Partial<ItemState> & { source: number })[]) {
    this.put(handle, {
      kind: 'scene',
      name: `scene_${handle}`,
      filters: [],
      items: items.map((item, index) => ({
        id: index + 1,
        context: 1,
        x: 0,
        y: 0,
        scaleX: 1,
        scaleY: 1,
        rotation: 0,
        crop: { top: 0, right: 0, bottom: 0, left: 0 },
        visible: true,
        streamVisible: true,
        recordingVisible: true,
        scaleFilter: 0,
        blendingMode: 0,
        blendingMethod: 0,
        selected: false,
        ...item,
      })),
    });
  }

  /**
   * Puts the source into the first of six channels and empties the others; null leaves nothing on
   * the program. Each call replaces backstage and multiple rendering too, so omitted arguments
   * reset them.
   */
  program(handle: number | null, backstage: number[] = [], multipleRendering = false) {
    this.apply({
      op: 'put-global',
      state: { channels: [handle, null, null, null, null, null], backstage, multipleRendering },
    });
  }

  /** Opens a display and a page that shows it. Each call of the result gives the next picture. */
  async watch(more: Partial<DisplayState> = {}): Promise<() => Promise<SentPicture>> {
    // The count grows in `connect`, before the first await here, so even calls that overlap get
    // names of their own.
    const name = `display ${this.sockets.length}`;
    this.apply({
      op: 'put-display',
      state: {
        name,
        context: 1,
        source: null,
        mode: 'program',
        width: 320,
        height: 180,
        paddingColor: { r: 0, g: 0, b: 0 },
        paddingSize: 0,
        drawsUi: false,
        drawsGuideLines: false,
        ...more,
      },
    });
    const socket = this.connect('secret', 'http://studio.localhost');
    const frames: SentPicture[] = [];
    // Does nothing until someone waits: what arrives earlier just stays in `frames`.
    let wake = () => {};
    socket.on('message', (data: Buffer) => {
      frames.push({
        width: data.readUInt32LE(0),
        height: data.readUInt32LE(4),
        time: data.readDoubleLE(8),
        pixels: data.subarray(16),
      });
      wake();
    });
    await new Promise((resolve, reject) => {
      socket.on('open', resolve);
      socket.on('error', reject);
    });
    socket.send(JSON.stringify({ display: name, scaleFactor: 1 }));
    return async () => {
      // There is one `wake`, so a second call that waits would replace the first one's and leave
      // it hanging. Await each call before making the next.
      while (frames.length === 0) {
        await new Promise<void>(resolve => {
          wake = resolve;
        });
      }
      socket.send('{}');
      return frames.shift()!;
    };
  }

  /**
   * Returns at once, while the socket is still connecting; the caller listens for the outcome.
   * `close` ends it with the rest.
   */
  connect(secret: string, origin: string): WebSocket {
    const address = `ws://127.0.0.1:${this.pictures.previewPort}`;
    const socket = new WebSocket(address, secret, { origin });
    this.sockets.push(socket);
    return socket;
  }

  /**
   * Later reports win, as they come last in the flattened list. Undefined when no size was
   * reported for the handle.
   */
  sizeOf(handle: number) {
    const sizes = this.reports.flatMap(report => (report.report === 'sizes' ? report.sizes : []));
    return sizes.findLast(size => size.handle === handle);
  }

  async close() {
    // Terminating skips the closing handshake, so no answer from the other end is awaited.
    for (const socket of this.sockets) socket.terminate();
    await this.pictures.close();
  }
}

/**
 * Gives the first three of a pixel's four bytes. In a picture 320 wide, x 10 and y 2 start at (2 *
 * 320 + 10) * 4 = 2600. An x beyond the width would read from a later row.
 */
export const pixelAt = ({ width, pixels }: SentPicture, x: number, y: number): number[] => [
  ...pixels.subarray((y * width + x) * 4, (y * width + x) * 4 + 3),
];
