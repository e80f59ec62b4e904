export enum EExportStep {
  AudioMix = 'audio',
  FrameRender = 'frames',
}

export interface ExportOptions {
  /** Of the frames that are rendered, which are wide also for an upright reel. */
  width: number;
  height: number;
  fps: number;
  preset: string;
  /** The graph that turns those frames upright. It ends in the label `final`. */
  complexFilter?: string;
}

/** Frames travel as planar 4:2:0 in BT.709 with limited range, the top row first. */
export const frameBytes = ({ width, height }: { width: number; height: number }) =>
  width * height * 1.5;
