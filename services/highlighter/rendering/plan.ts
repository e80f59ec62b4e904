import type { ColourMatrix } from '../video-info';
import type { Failure } from './errors';
import type { ExportOptions } from './export-options';
import { shaderTypes } from './transitions';

export interface PlannedClip {
  sourcePath: string;
  /** Seconds. */
  duration: number;
  startTrim: number;
  endTrim: number;
  hasAudio: boolean;
  colourMatrix: ColourMatrix;
  frames: number;
  /** How many of its last frames are also the first ones of the next clip. */
  overlap: number;
  /** What is drawn in those. */
  transition: string;
}

/** A reel in whole frames. Picture, sound, progress and fade-out all follow it, so none can drift. */
interface ReelPlan {
  clips: PlannedClip[];
  totalFrames: number;
}

/** The one message that the rendering process gets. It ends and cleans up when its channel closes. */
export interface RenderingOrder extends ReelPlan {
  options: ExportOptions;
  music: { path: string; volume: number } | null;
  /** The MP4 that is to be written. Whoever wants to keep it renames it. */
  output: string;
  /** For all other files. The process makes it. */
  workFolder: string;
}

export type RenderingReport =
  | { report: 'sound-done' }
  | { report: 'progress'; frames: number }
  | { report: 'done' }
  | { report: 'failed'; failure: Failure };

/** Leaves out clips without a frame. No transition takes more than half of a clip. */
export function planReel(
  allClips: Omit<PlannedClip, 'overlap' | 'transition'>[],
  { type, frames }: { type: string; frames: number },
): ReelPlan {
  const longest = type === 'None' ? 0 : Math.max(0, Math.round(frames) || 0);
  const draw = () => shaderTypes[Math.floor(Math.random() * shaderTypes.length)];
  const clips = allClips
    .filter(clip => clip.frames > 0)
    .map((clip, index, kept) => {
      const shorter = Math.min(clip.frames, kept[index + 1]?.frames ?? 0);
      const overlap = Math.min(longest, Math.floor(shorter / 2));
      return { ...clip, overlap, transition: type === 'Random' ? draw() : type };
    });
  return { clips, totalFrames: clips.reduce((sum, clip) => sum + clip.frames - clip.overlap, 0) };
}
