import type { Handle, InputState, Report, SourceAction } from 'engine/protocol';
import { isDeepEqual } from 'util/deep-equal';
import { settlesWithin } from 'util/time';
import type { Picture } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { DesktopWindows } from '../desktop/desktop-windows';
import type { ScreenCasts } from '../desktop/screen-casts';
import type { Cameras } from '../devices/cameras';
import { LiveDevices } from '../devices/live-devices';
import type { Drawing } from '../drawing/drawing';
import type { Filters } from '../filters/filters';
import type { GuestPlayer } from '../guests/connector';
import type { MediaStreams } from '../media/media-streams';
import type { PageBrowser } from '../pages/page-browser';
import type { EngineTime, SoundInputs, Tell } from '../parts';
import type { FrameTimes } from '../pictures/clock';
import type { Use } from '../uses';
import { CameraSource } from './camera-source';
import { CaptureSource } from './capture-source';
import { ColourSource } from './colour-source';
import { ConnectorSource } from './connector-source';
import { MediaSource } from './media-source';
import { PageSource } from './page-source';
import { PictureFileSource } from './picture-file-source';
import { type CanvasSize, Placeholders } from './placeholders';
import { SlideshowSource } from './slideshow-source';
import type { PictureSource, SourceTools } from './source';
import { TextSource } from './text-source';

type SourceClass = new (tools: SourceTools, state: InputState) => PictureSource;

/** Types that aren't listed have sound only. */
const classes: Record<string, SourceClass> = {
  browser_source: PageSource,
  color_source: ColourSource,
  dshow_input: CameraSource,
  ffmpeg_source: MediaSource,
  game_capture: CaptureSource,
  image_source: PictureFileSource,
  mediasoupconnector: ConnectorSource,
  screen_capture: CaptureSource,
  slideshow: SlideshowSource,
  text_gdiplus: TextSource,
};

/** A file on a disk that no longer answers must not hold up all others. */
const longestWaitMs = 20_000;

interface Entry {
  state: InputState;
  source: PictureSource;
  use: Use;
}

type Size = Extract<Report, { report: 'sizes' }>['sizes'][number];

interface SourcesOptions {
  compositor: Compositor;
  sound: SoundInputs;
  tell: Tell;
  drawing: Drawing;
  media: MediaStreams;
  browser: PageBrowser;
  cameras: Cameras;
  filters: Filters;
  frames: FrameTimes;
  casts: ScreenCasts;
  guestPlayers: Map<Handle, GuestPlayer>;
}

/** All inputs with a picture. A source that fails is empty and says so once; the others go on. */
export class Sources {
  private readonly entries = new Map<Handle, Entry>();
  /** As the sources say, before any filter. */
  private readonly sizes = new Map<Handle, Size>();
  private readonly unreportedSizes = new Set<Handle>();
  /** What each source complained of last: it may fail in the same way with every frame. */
  private readonly complaints = new Map<Handle, string>();

  private readonly devices: LiveDevices;
  private lastUses: Parameters<Sources['setUses']> = [new Map(), new Set()];
  private readonly windows = new DesktopWindows();
  private readonly placeholders: Placeholders;
  private isPreparing = false;
  /** Something has changed since the last round of preparing began. */
  private isRoundDue = false;
  private canvasSize: CanvasSize = { width: 1920, height: 1080 };

  constructor(private readonly options: SourcesOptions) {
    this.devices = new LiveDevices(options.compositor, options.media, () =>
      this.setUses(...this.lastUses),
    );
    this.placeholders = new Placeholders(options.compositor.memory, options.drawing);
    options.compositor.memory.makeRoom = () => {
      for (const { source, use } of this.entries.values()) {
        if (use === 'hidden') source.makeRoom?.();
      }
    };
  }

  put(handle: Handle, state: InputState) {
    this.options.filters.put(handle, state.filters);
    const entry = this.entries.get(handle);
    if (!entry) {
      this.create(handle, state);
      return;
    }
    const before = entry.state;
    entry.state = state;
    const isSame =
      before.deinterlaceMode === state.deinterlaceMode &&
      before.deinterlaceFieldOrder === state.deinterlaceFieldOrder &&
      isDeepEqual(before.settings, state.settings);
    if (!isSame) this.attempt(handle, state, () => entry.source.update(state));
    if (!isDeepEqual(before.filters, state.filters)) this.reportSize(handle);
  }

  drop(handle: Handle) {
    const entry = this.entries.get(handle);
    this.options.filters.drop(handle);
    this.entries.delete(handle);
    this.sizes.delete(handle);
    if (entry) this.attempt(handle, entry.state, () => entry.source.close());
    this.complaints.delete(handle);
  }

  /** Of the first canvas. */
  setCanvasSize(size: CanvasSize) {
    if (isDeepEqual(size, this.canvasSize)) return;
    this.canvasSize = size;
    for (const [handle, { state, source }] of this.entries)
      this.attempt(handle, state, () => source.canvasResized?.());
  }

  act(handle: Handle, action: SourceAction) {
    const entry = this.entries.get(handle);
    if (entry) this.attempt(handle, entry.state, () => entry.source.act?.(action));
  }

  /**
   * Nobody sees what is only to be `ready`: it holds no device that someone needs at another size, and
   * takes no room on a bus that has too little.
   */
  setUses(uses: ReadonlyMap<Handle, Use>, ready: ReadonlySet<Handle>) {
    this.lastUses = [uses, ready];
    const canWait = ({ device }: PictureSource) => !device || !this.devices.areCrowded;
    const resolutions = new Map<string, string>();
    const claim = ({ device }: PictureSource) => {
      if (!device) return true;
      const resolution = resolutions.get(device.id) ?? device.resolution;
      resolutions.set(device.id, resolution);
      return resolution === device.resolution;
    };
    let hasChanged = false;
    for (const [handle, { source }] of this.entries) if (uses.has(handle)) claim(source);
    for (const [handle, entry] of this.entries) {
      const { source } = entry;
      const isReady = source.opensAhead && ready.has(handle) && canWait(source) && claim(source);
      const use = uses.get(handle) ?? (isReady ? 'shown' : 'hidden');
      if (use === entry.use) continue;
      entry.use = use;
      hasChanged = true;
      this.attempt(handle, entry.state, () => entry.source.setUse?.(use));
    }
    if (hasChanged) void this.prepareHidden();
  }

  /** Whether the source has a picture soon that it doesn't have yet. */
  isOpening(handle: Handle): boolean {
    return this.entries.get(handle)?.source.isOpening ?? false;
  }

  picture(handle: Handle, time: EngineTime): Picture | null {
    const entry = this.entries.get(handle);
    if (!entry) return null;
    const picture = this.attempt(handle, entry.state, () => entry.source.picture(time));
    if (!picture) return null;
    const { filters } = this.options;
    const filter = () => filters.apply(handle, '', picture, time);
    return this.attempt(handle, entry.state, filter) ?? picture;
  }

  /** As the studio knows it. A film that has ended keeps it. */
  size(handle: Handle): CanvasSize | null {
    const size = this.sizes.get(handle);
    return size ? this.options.filters.size(handle, size) : null;
  }

  close() {
    for (const handle of [...this.entries.keys()]) this.drop(handle);
  }

  /**
   * One after the other, so that what is to be seen now never waits for long. Each is asked once a round, and
   * frames and messages have their turn before the next: a source that is never ready holds up nobody.
   */
  private async prepareHidden() {
    this.isRoundDue = true;
    if (this.isPreparing) return;
    this.isPreparing = true;
    while (this.isRoundDue) {
      await new Promise(setImmediate);
      this.isRoundDue = false;
      for (const [handle, { state, source, use }] of this.entries) {
        const isHidden = use === 'hidden';
        const task = isHidden && this.attempt(handle, state, () => source.prepare?.());
        if (task) await settlesWithin(longestWaitMs, task);
      }
    }
    this.isPreparing = false;
  }

  private create(handle: Handle, state: InputState) {
    const SourceOfType = classes[state.type];
    if (!SourceOfType) return;
    const { sound, guestPlayers, ...options } = this.options;
    const tools: SourceTools = {
      ...options,
      devices: this.devices,
      windows: this.windows,
      placeholders: this.placeholders,
      canvasSize: () => this.canvasSize,
      setSize: (width, height, hasSound) => {
        this.sizes.set(handle, { handle, width, height, sound: hasSound });
        this.reportSize(handle);
        void this.prepareHidden();
      },
      openSound: () => sound.open(handle),
      openConversation: () => sound.openConversation(handle),
      receiveGuests: player => {
        guestPlayers.set(handle, player);
        return () => guestPlayers.delete(handle);
      },
      warn: message => this.warn(handle, state, message),
    };
    const source = this.attempt(handle, state, () => new SourceOfType(tools, state));
    if (source) this.entries.set(handle, { state, source, use: 'hidden' });
  }

  /** The studio sees sources as they are after their filters. */
  private reportSize(handle: Handle) {
    if (this.unreportedSizes.size === 0) {
      setImmediate(() => {
        const sizes: Size[] = [];
        for (const each of this.unreportedSizes) {
          const size = this.sizes.get(each);
          const lastSize = this.entries.get(each)?.source.lastSize;
          if (size) sizes.push({ ...size, ...this.size(each), lastSize });
        }
        this.unreportedSizes.clear();
        if (sizes.length > 0) this.options.tell({ report: 'sizes', sizes });
      });
    }
    this.unreportedSizes.add(handle);
  }

  private attempt<Result>(
    handle: Handle,
    state: InputState,
    action: () => Result,
  ): Result | undefined {
    try {
      return action();
    } catch (error) {
      this.warn(handle, state, (error as Error).message);
      return undefined;
    }
  }

  private warn(handle: Handle, { name }: InputState, message: string) {
    if (this.complaints.get(handle) === message) return;
    this.complaints.set(handle, message);
    this.options.tell({ report: 'log', level: 'warn', message: `${name}: ${message}` });
  }
}
