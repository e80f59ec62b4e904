import type { Settings } from 'engine/protocol';
import type { Picture } from '../compositor/bitmap';
import type { Compositor, Surface } from '../compositor/compositor';
import type { Drawing } from '../drawing/drawing';
import type { EngineTime } from '../parts';

export interface Size {
  width: number;
  height: number;
}

/** What a filter works with for one picture. */
export interface FilterMoment {
  time: EngineTime;
  /** A target of the filter's own; `name` tells several apart. */
  surface(width: number, height: number, name?: string): Surface;
}

export interface PictureFilter {
  apply(picture: Picture, moment: FilterMoment): Picture;
  /** Of what `apply` gives for a picture of that size; the same when it is missing. */
  size?(size: Size): Size;
  /** Its file is being read: until then the filter as it was before an edit goes on. */
  readonly isOpening?: boolean;
  close?(): void;
}

export interface FilterTools {
  compositor: Compositor;
  drawing: Drawing;
  warn(message: string): void;
}

/** Called anew when the settings change. */
export type CreateFilter = (settings: Settings, tools: FilterTools) => PictureFilter;
