import type { ComposedPicture, EngineTime, MixedBlock, OutputFigures } from 'engine/process/parts';
import type { Change, RenderingMode, Report } from 'engine/protocol';

/** Each thread counts `performance.now()` from its own start; this is one moment on both clocks. */
export interface ThreadStart {
  engineTime: EngineTime;
  systemTime: number;
}

export type ToOutputs =
  | { say: 'change'; change: Change; time: EngineTime }
  | { say: 'picture'; picture: ComposedPicture }
  | { say: 'sound'; block: MixedBlock }
  | { say: 'end' };

/** What the outputs need from the other sides. */
export interface Needs {
  pictures: { contextId: number; mode: RenderingMode; hasBegun: boolean }[];
  sound: boolean;
}

export type FromOutputs =
  | { say: 'report'; report: Report }
  | { say: 'needs'; needs: Needs }
  | { say: 'figures'; figures: OutputFigures }
  | { say: 'ended' };
