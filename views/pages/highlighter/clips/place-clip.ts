import type { HighlighterClip } from 'services/highlighter/models';

/** What gives a clip that place in a stream, or among all clips. Its other places stay. */
export function placeClip(clip: HighlighterClip, position: number, streamId?: string) {
  const { path, streamInfo } = clip;
  if (!streamId) return { path, globalOrderPosition: position };
  const place = { ...streamInfo?.[streamId], orderPosition: position };
  return { path, streamInfo: { ...streamInfo, [streamId]: place } };
}
