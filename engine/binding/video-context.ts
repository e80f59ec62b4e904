import type { Change, VideoInfo } from '../protocol';
import { journal, type Recorded } from './journal';
import { copyPlain, toNumber } from './plain';
import { runningOutputs } from './running-outputs';
import { userFiles } from './user-files';

/** What stands for a context wherever one is asked for: the context, or any copy of it. */
export interface VideoContextReference {
  contextId: number;
}

/** The first context is the horizontal canvas; its number stays the same from run to run. */
export const horizontalId = 1;

const firstVideo: VideoInfo = {
  fpsNum: 30,
  fpsDen: 1,
  baseWidth: 1920,
  baseHeight: 1080,
  outputWidth: 1920,
  outputHeight: 1080,
  outputFormat: 1,
  colorspace: 2,
  range: 2,
  scaleType: 3,
  fpsType: 0,
};

const mustBePositive = new Set([
  'fpsNum',
  'fpsDen',
  'baseWidth',
  'baseHeight',
  'outputWidth',
  'outputHeight',
]);

/** Takes numbers that came as text, keeps members it doesn't know, and keeps the old value of a bad one. */
function mergeVideo(before: VideoInfo, patch: Partial<VideoInfo> | null | undefined): VideoInfo {
  const video: Record<string, unknown> = { ...before };
  for (const [name, value] of Object.entries(copyPlain({ ...patch }))) {
    if (!(name in firstVideo)) {
      video[name] = value;
      continue;
    }
    const number = toNumber(value, Number.NaN);
    if (number >= (mustBePositive.has(name) ? 1 : 0)) video[name] = Math.round(number);
  }
  return video as unknown as VideoInfo;
}

/** Each context's own settings store, kept over restarts. */
class LegacyVideo {
  private readonly stored = new Map<number, VideoInfo>();

  read(contextId: number): VideoInfo {
    return this.stored.get(contextId) ?? firstVideo;
  }

  write(contextId: number, patch: Partial<VideoInfo>) {
    this.stored.set(contextId, mergeVideo(this.read(contextId), patch));
    userFiles.writeRecord('video.json', Object.fromEntries(this.stored));
  }

  load() {
    this.stored.clear();
    for (const [id, video] of Object.entries(userFiles.readRecord('video.json')))
      if (typeof video === 'object') this.stored.set(Number(id), mergeVideo(firstVideo, video));
  }
}

export const legacyVideo = new LegacyVideo();

class Canvas implements Recorded {
  video: VideoInfo;
  /** The studio shows it. */
  isShown = false;
  skippedFrames = 0;
  encodedFrames = 0;

  constructor(readonly contextId: number) {
    this.video = legacyVideo.read(contextId);
  }

  toChange(): Change {
    const { contextId, video } = this;
    const isInUse =
      contextId === horizontalId ||
      this.isShown ||
      [...runningOutputs.values()].includes(contextId);
    return { op: 'put-context', state: { contextId, video, isInUse } };
  }
}

const canvases = new Map<number, Canvas>();

/** Told when a canvas gets another size. */
export const canvasResized = new Set<(contextId: number) => void>();

/**
 * A canvas with its own size and frame rate. The studio stores, merges and compares contexts as plain
 * data and hands the copies back: that is why a context has one own member, a number, and everything
 * else is looked up by it.
 */
export class VideoContext implements VideoContextReference {
  constructor(readonly contextId: number) {}

  get video(): VideoInfo {
    return copyPlain(canvases.get(this.contextId)?.video ?? this.legacySettings);
  }

  set video(video: Partial<VideoInfo>) {
    const canvas = canvases.get(this.contextId);
    if (!canvas) return;
    const { baseWidth, baseHeight } = canvas.video;
    canvas.video = mergeVideo(canvas.video, video);
    journal.touch(canvas);
    if (canvas.video.baseWidth === baseWidth && canvas.video.baseHeight === baseHeight) return;
    for (const listener of canvasResized) listener(this.contextId);
  }

  get legacySettings(): VideoInfo {
    return copyPlain(legacyVideo.read(this.contextId));
  }

  set legacySettings(video: Partial<VideoInfo>) {
    legacyVideo.write(this.contextId, video);
  }

  /**
   * Whether the studio works with this canvas. What lies on one that is neither shown nor sent anywhere is
   * neither seen nor heard. The horizontal canvas is always in use.
   */
  get isShown(): boolean {
    return canvases.get(this.contextId)?.isShown ?? false;
  }

  set isShown(isShown: boolean) {
    const canvas = canvases.get(this.contextId);
    if (!canvas || canvas.isShown === isShown) return;
    canvas.isShown = isShown;
    journal.touch(canvas);
  }

  /** Frames that the encoder was too slow for, since the context was made. */
  get skippedFrames(): number {
    return canvases.get(this.contextId)?.skippedFrames ?? 0;
  }

  get encodedFrames(): number {
    return canvases.get(this.contextId)?.encodedFrames ?? 0;
  }

  destroy() {
    const canvas = canvases.get(this.contextId);
    if (!canvas) return;
    canvases.delete(this.contextId);
    journal.remove(canvas, { op: 'drop-context', contextId: this.contextId });
  }
}

const contexts = new Map<number, VideoContext>();

export const VideoFactory = {
  create(): VideoContext {
    let contextId = horizontalId;
    while (canvases.has(contextId)) contextId++;
    const canvas = new Canvas(contextId);
    canvases.set(contextId, canvas);
    journal.add(canvas);
    return contextOf(contextId);
  },
};

function contextOf(contextId: number): VideoContext {
  const context = contexts.get(contextId) ?? new VideoContext(contextId);
  contexts.set(contextId, context);
  return context;
}

/** The context that a reference stands for, or null when there is none. */
export function findContext(reference: unknown): VideoContext | null {
  const id = (reference as VideoContextReference | null | undefined)?.contextId;
  return typeof id === 'number' && canvases.has(id) ? contextOf(id) : null;
}

/** The horizontal canvas, also when it hasn't been made yet. */
export const horizontalContext = () => contextOf(horizontalId);

/** The process-wide video object: the horizontal canvas under another name. */
export const Video = {
  get video(): VideoInfo {
    return horizontalContext().video;
  },
  set video(video: Partial<VideoInfo>) {
    horizontalContext().video = video;
  },
  get legacySettings(): VideoInfo {
    return horizontalContext().legacySettings;
  },
  set legacySettings(video: Partial<VideoInfo>) {
    horizontalContext().legacySettings = video;
  },
};

/** An output on the canvas has begun or ended. */
export function noteCanvasUse(contextId: number) {
  const canvas = canvases.get(contextId);
  if (canvas) journal.touch(canvas);
}

/** The process counts from its own start; a context must not count backwards when it is started again. */
export function countFrames(contextId: number, skipped: number, encoded: number) {
  const canvas = canvases.get(contextId);
  if (!canvas) return;
  canvas.skippedFrames += skipped;
  canvas.encodedFrames += encoded;
}
