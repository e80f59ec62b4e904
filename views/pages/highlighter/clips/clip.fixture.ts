import type { HighlighterClip } from 'services/highlighter/models';

export const createClip = (path: string, fields?: Partial<HighlighterClip>): HighlighterClip => ({
  path,
  source: 'Manual',
  loaded: true,
  enabled: true,
  deleted: false,
  startTrim: 0,
  endTrim: 0,
  globalOrderPosition: 0,
  ...fields,
});
