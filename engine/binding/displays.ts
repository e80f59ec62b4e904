import { fitPicture } from 'util/fit-picture';
import type { Change, RenderingMode } from '../protocol';
import { exchangeHold } from './engine-object';
import type { Showable } from './global';
import { Input, inputs } from './input';
import { journal, type Recorded } from './journal';
import { toNumber } from './plain';
import { transitions } from './transition';
import { findContext, horizontalContext, type VideoContext } from './video-context';

const renderingModes: RenderingMode[] = ['program', 'stream', 'recording'];

interface Place {
  x: number;
  y: number;
}

/** A picture that a page shows in a rectangle of its window. */
class Display implements Recorded {
  size = { width: 0, height: 0 };
  padding = { size: 0, r: 0, g: 0, b: 0 };
  drawsUi = true;
  drawsGuideLines = true;
  hasFullDetail = false;

  constructor(
    readonly name: string,
    private readonly context: VideoContext,
    private readonly mode: RenderingMode,
    /** Undefined shows the context's canvas; null is a source that didn't exist. */
    private readonly source?: Showable | null,
  ) {
    exchangeHold(null, source ?? null);
  }

  /** Where the picture lies in the display. */
  get picture() {
    const { source } = this;
    const { baseWidth, baseHeight } = this.context.video;
    const canvas = { width: baseWidth, height: baseHeight };
    const isInput = source instanceof Input && source.id !== 'scene';
    if (source === null) return fitPicture(this.size, this.padding.size, { width: 0, height: 0 });
    return fitPicture(this.size, this.padding.size, isInput ? source : canvas);
  }

  close() {
    this.source?.letGo();
  }

  toChange(): Change {
    const { size: paddingSize, ...paddingColor } = this.padding;
    return {
      op: 'put-display',
      state: {
        name: this.name,
        context: this.context.contextId,
        source: this.source === undefined ? null : (this.source?.handle ?? 0),
        mode: this.mode,
        ...this.size,
        paddingColor,
        paddingSize,
        drawsUi: this.drawsUi,
        drawsGuideLines: this.drawsGuideLines,
        hasFullDetail: this.hasFullDetail,
      },
    };
  }
}

const displays = new Map<string, Display>();

function open(display: Display) {
  destroyDisplay(display.name);
  displays.set(display.name, display);
  journal.add(display);
}

function destroyDisplay(name: string) {
  const display = displays.get(name);
  if (!display) return;
  displays.delete(name);
  journal.remove(display, { op: 'drop-display', name });
  display.close();
}

/** Orders for a display that is gone are late, not wrong. */
function change(name: string, apply: (display: Display) => void) {
  const display = displays.get(name);
  if (!display) return;
  apply(display);
  journal.touch(display);
}

/**
 * The part of `NodeObs` about displays. The page that owns the rectangle paints the picture itself, so
 * the window's handle and the place in the window mean nothing here.
 */
export const displayCalls = {
  OBS_content_createDisplay(
    _windowHandle: unknown,
    name: string,
    mode = 0,
    _unused?: boolean,
    context?: unknown,
  ) {
    const canvas = findContext(context) ?? horizontalContext();
    open(new Display(name, canvas, renderingModes[mode] ?? 'program'));
  },

  /** Shows one input, scene or transition, also after its name has gone to another. */
  OBS_content_createSourcePreviewDisplay(
    _windowHandle: unknown,
    sourceName: string,
    name: string,
    _unused?: boolean,
    context?: unknown,
  ) {
    const source = inputs.find(sourceName) ?? transitions.find(sourceName);
    const canvas = findContext(context) ?? horizontalContext();
    open(new Display(name, canvas, 'program', source));
  },

  OBS_content_destroyDisplay(name: string) {
    destroyDisplay(name);
  },

  OBS_content_moveDisplay(_name: string, _x: number, _y: number) {},

  OBS_content_resizeDisplay(name: string, width: number, height: number) {
    change(name, display => {
      display.size = {
        width: Math.max(0, Math.round(toNumber(width, 0))),
        height: Math.max(0, Math.round(toNumber(height, 0))),
      };
    });
  },

  OBS_content_getDisplayPreviewOffset(name: string): Place {
    const { x, y } = displays.get(name)?.picture ?? { x: 0, y: 0 };
    return { x, y };
  },

  OBS_content_getDisplayPreviewSize(name: string): { width: number; height: number } {
    const { width, height } = displays.get(name)?.picture ?? { width: 0, height: 0 };
    return { width, height };
  },

  OBS_content_setPaddingColor(name: string, r: number, g: number, b: number) {
    change(name, display => {
      display.padding = { ...display.padding, r, g, b };
    });
  },

  OBS_content_setPaddingSize(name: string, size: number) {
    change(name, display => {
      display.padding.size = toNumber(size, 0);
    });
  },

  OBS_content_setShouldDrawUI(name: string, draws: boolean) {
    change(name, display => {
      display.drawsUi = !!draws;
    });
  },

  OBS_content_setDrawGuideLines(name: string, draws: boolean) {
    change(name, display => {
      display.drawsGuideLines = !!draws;
    });
  },

  /** Lifts the limit on the size of its pictures to the size of the canvas. */
  OBS_content_setFullDetail(name: string, hasFullDetail: boolean) {
    change(name, display => {
      display.hasFullDetail = !!hasFullDetail;
    });
  },

  /** Only macOS shares surfaces between processes. */
  OBS_content_createIOSurface(_name: string): number {
    return 0;
  },
};
