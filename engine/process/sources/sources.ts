import type { Handle, InputState, Report, SourceAction } from 'engine/protocol';
import { isDeepEqual } from 'util/deep-equal';
import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { Cameras } from '../devices/cameras';
import { LiveDevices } from '../devices/live-devices';
import type { EngineTime, SoundSide, Tell } from '../parts';
import type { Use } from '../pictures/uses';
import { CameraSource } from './camera-source';
import { CaptureSource } from './capture-source';
import { ColourSource } from './colour-source';
import type { ReadPicture } from './decode-picture';
import { MediaSource } from './media-source';
import { PictureFileSource } from './picture-file-source';
import { SlideshowSource } from './slideshow-source';
import type { PictureSource, SourceTools } from './source';
import { TextSource } from './text-source';

type SourceClass = new (tools: SourceTools, state: InputState) => PictureSource;

/** Types that aren't listed have sound only. */
const classes: Record<string, SourceClass> = {
  color_source: ColourSource,
  dshow_input: CameraSource,
  ffmpeg_source: MediaSource,
  game_capture: CaptureSource,
  image_source: PictureFileSource,
  screen_capture: CaptureSource,
  slideshow: SlideshowSource,
  text_gdiplus: TextSource,
};

interface Entry {
  state: InputState;
  source: PictureSource;
  use: Use;
}

type Size = Extract<Report, { report: 'sizes' }>['sizes'][number];

export interface SourcesOptions {
  compositor: Compositor;
  sound: SoundSide;
  tell: Tell;
  readPicture: ReadPicture;
  cameras: Cameras;
}

/** All inputs with a picture. A source that fails is empty and says so once; the others go on. */
export class Sources {
  private readonly entries = new Map<Handle, Entry>();
  private sizes = new Map<Handle, Size>();

  private readonly devices: LiveDevices;

  constructor(private readonly options: SourcesOptions) {
    this.devices = new LiveDevices(options.compositor);
  }

  put(handle: Handle, state: InputState) {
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
    if (!isSame) this.attempt(state, () => entry.source.update(state));
  }

  drop(handle: Handle) {
    const entry = this.entries.get(handle);
    this.entries.delete(handle);
    if (entry) this.attempt(entry.state, () => entry.source.close());
  }

  act(handle: Handle, action: SourceAction) {
    const entry = this.entries.get(handle);
    if (entry) this.attempt(entry.state, () => entry.source.act?.(action));
  }

  setUses(uses: ReadonlyMap<Handle, Use>) {
    for (const [handle, entry] of this.entries) {
      const use = uses.get(handle) ?? 'hidden';
      if (use === entry.use) continue;
      entry.use = use;
      this.attempt(entry.state, () => entry.source.setUse?.(use));
    }
  }

  picture(handle: Handle, time: EngineTime): Bitmap | null {
    const entry = this.entries.get(handle);
    if (!entry) return null;
    return this.attempt(entry.state, () => entry.source.picture(time)) ?? null;
  }

  close() {
    for (const handle of [...this.entries.keys()]) this.drop(handle);
  }

  private create(handle: Handle, state: InputState) {
    const SourceOfType = classes[state.type];
    if (!SourceOfType) return;
    const { compositor, sound, readPicture, cameras } = this.options;
    const tools: SourceTools = {
      handle,
      compositor,
      readPicture,
      cameras,
      devices: this.devices,
      setSize: (width, height, hasSound) => this.reportSize(handle, width, height, hasSound),
      openSound: () => sound.open(handle),
      warn: message => this.warn(this.entries.get(handle)?.state ?? state, message),
    };
    const source = this.attempt(state, () => new SourceOfType(tools, state));
    if (source) this.entries.set(handle, { state, source, use: 'hidden' });
  }

  private reportSize(handle: Handle, width: number, height: number, sound?: boolean) {
    if (this.sizes.size === 0) {
      setImmediate(() => {
        const sizes = [...this.sizes.values()];
        this.sizes.clear();
        this.options.tell({ report: 'sizes', sizes });
      });
    }
    this.sizes.set(handle, { handle, width, height, sound });
  }

  private attempt<Result>(state: InputState, action: () => Result): Result | undefined {
    try {
      return action();
    } catch (error) {
      this.warn(state, (error as Error).message);
      return undefined;
    }
  }

  private warn(state: InputState, message: string) {
    this.options.tell({ report: 'log', level: 'warn', message: `${state.name}: ${message}` });
  }
}
