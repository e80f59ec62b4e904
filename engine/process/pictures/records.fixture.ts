/** Whole records for tests and benchmarks, which name only what matters to them. */
import type {
  Change,
  DisplayState,
  GlobalState,
  InputState,
  ItemState,
  SceneState,
  Settings,
} from 'engine/protocol';

export const input = (
  type: string,
  settings: Settings,
  more: Partial<InputState> = {},
): InputState => ({
  kind: 'input',
  name: type,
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

export type ItemPart = Partial<ItemState> & { source: number };

export const scene = (items: ItemPart[]): SceneState => ({
  kind: 'scene',
  name: 'scene',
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

export const context = (
  contextId: number,
  width: number,
  height: number,
  framesPerSecond: number,
): Change => ({
  op: 'put-context',
  state: {
    contextId,
    isInUse: true,
    video: {
      fpsNum: framesPerSecond,
      fpsDen: 1,
      baseWidth: width,
      baseHeight: height,
      outputWidth: width,
      outputHeight: height,
      outputFormat: 1,
      colorspace: 2,
      range: 2,
      scaleType: 3,
      fpsType: 1,
    },
  },
});

export const program = (handle: number | null, more: Partial<GlobalState> = {}): Change => ({
  op: 'put-global',
  state: {
    channels: [handle, null, null, null, null, null],
    backstage: [],
    multipleRendering: false,
    ...more,
  },
});

export const display = (
  state: Partial<DisplayState> & { name: string; width: number; height: number },
): Change => ({
  op: 'put-display',
  state: {
    context: 1,
    source: null,
    mode: 'program',
    paddingColor: { r: 0, g: 0, b: 0 },
    paddingSize: 0,
    drawsUi: false,
    drawsGuideLines: false,
    hasFullDetail: false,
    ...state,
  },
});
