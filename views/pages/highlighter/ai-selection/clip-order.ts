import type { HighlighterClip } from 'services/highlighter/models';

/** As the stream has them, or the whole library; without the deleted ones. */
export function sortClipsByOrder(clips: HighlighterClip[], streamId?: string): HighlighterClip[] {
  const positionOf = (clip: HighlighterClip) =>
    streamId
      ? (clip.streamInfo?.[streamId]?.orderPosition ?? Number.MAX_SAFE_INTEGER)
      : clip.globalOrderPosition;
  return clips.filter(clip => !clip.deleted).sort((a, b) => positionOf(a) - positionOf(b));
}

/** In seconds, as trimmed. A clip that isn't loaded yet counts nothing. */
export const getCombinedClipsDuration = (clips: HighlighterClip[]) =>
  clips.reduce(
    (sum, { duration, startTrim, endTrim }) =>
      sum + (duration ? duration - startTrim - endTrim : 0),
    0,
  );
