import type { InputState, SourceAction } from 'engine/protocol';
import type { Size } from 'util/cover-box';
import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { DesktopWindows } from '../desktop/desktop-windows';
import type { ScreenCasts } from '../desktop/screen-casts';
import type { Cameras } from '../devices/cameras';
import type { LiveDevices } from '../devices/live-devices';
import type { Drawing } from '../drawing/drawing';
import type { GuestPlayer } from '../guests/connector';
import type { MediaStreams } from '../media/media-streams';
import type { PageBrowser } from '../pages/page-browser';
import type { EngineTime, SoundSink } from '../parts';
import type { FrameTimes } from '../pictures/clock';
import type { Use } from '../uses';
import type { CanvasSize, Placeholders } from './placeholders';

/** Something that has a picture, or none yet. */
export interface PictureSource {
  /** It takes a while to open: while an output runs, it is in use for every scene that may be next. */
  readonly opensAhead?: boolean;
  /** Of a device that gives its pictures at one size at a time. */
  readonly device?: { id: string; resolution: string };
  /** Called when settings or deinterlacing have changed. */
  update(state: InputState): void;
  /** Asked once for each frame that shows it. The bitmap is the source's own. */
  picture(time: EngineTime): Bitmap | null;
  setUse?(use: Use): void;
  act?(action: SourceAction): void;
  canvasResized?(): void;
  /** Of the last picture of a capture or a camera, from before any filter; null until there was one. */
  readonly lastSize?: Size | null;
  /** A file that it shows is being opened, and has no picture yet. */
  readonly isOpening?: boolean;
  /** While it is hidden: gets ready what it shows first. Nothing when there is nothing to do. */
  prepare?(): Promise<void> | undefined;
  /** Memory is short: a hidden source gives back what it can load again. */
  makeRoom?(): void;
  close(): void;
}

/** What a source works with. */
export interface SourceTools {
  compositor: Compositor;
  drawing: Drawing;
  media: MediaStreams;
  browser: PageBrowser;
  devices: LiveDevices;
  cameras: Cameras;
  windows: DesktopWindows;
  casts: ScreenCasts;
  frames: FrameTimes;
  placeholders: Placeholders;
  /** Of the first canvas. */
  canvasSize(): CanvasSize;
  /** Tells the studio how large the picture is, and whether there is sound. */
  setSize(width: number, height: number, sound?: boolean): void;
  openSound(): SoundSink;
  /** As `openSound`, for sound that is monitored as it arrives. */
  openConversation(): SoundSink;
  /** The tracks that are meant for this source go to the player, until the result is called. */
  receiveGuests(player: GuestPlayer): () => void;
  /** One line in the studio's log, which names the source. The same once more is left out. */
  warn(message: string): void;
}
