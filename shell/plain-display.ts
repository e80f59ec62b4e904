import type { ScreenDisplay } from './types';

/** The screen of a run without a display, and of servers that tell nothing of theirs. */
export const plainDisplay: ScreenDisplay = {
  id: 1,
  output: '',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
  scaleFactor: 1,
  refreshRate: 60,
  rotation: 0,
  internal: false,
};
