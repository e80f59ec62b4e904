import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';
import type { HighlighterService } from '.';
import { type AiClipInfo, type AiInput, EAiDetectionState } from './models';

/** Older versions stored the streams as a list. */
export function migrateHighlightedStreamsToDictionary(highlighter: HighlighterService) {
  if (highlighter.views.highlightedStreams.length > 0) return;
  try {
    for (const stream of highlighter.state.highlightedStreams) {
      if (stream?.id) highlighter.ADD_HIGHLIGHTED_STREAM(stream);
    }
  } catch (error) {
    console.error('Error during highlightedStreams migration:', error);
  }
}

/** Older versions called the events of a clip its moments. */
function renameMoments({ moments, ...aiInfo }: AiClipInfo & { moments?: AiInput[] }): AiClipInfo {
  return moments ? { ...aiInfo, inputs: moments } : aiInfo;
}

/** Makes what the last run of the studio has stored true of this one. */
export function restore(highlighter: HighlighterService) {
  migrateHighlightedStreamsToDictionary(highlighter);
  for (const stream of highlighter.views.highlightedStreams) {
    if (stream.state?.type !== EAiDetectionState.IN_PROGRESS) continue;
    const state = { type: EAiDetectionState.CANCELED_BY_USER, progress: 0 };
    highlighter.updateStream({ ...stream, state });
  }
  void highlighter.getClips(highlighter.views.clips);
  for (const { path, aiInfo } of highlighter.views.clips) {
    highlighter.UPDATE_CLIP({
      path,
      loaded: false,
      ...(aiInfo && { aiInfo: renameMoments(aiInfo) }),
    });
  }
  const { videos, temp } = getStartRecord().paths;
  highlighter.SET_EXPORT_INFO({
    file: join(videos, 'Output.mp4'),
    previewFile: join(temp, 'highlighter-preview.mp4'),
  });
}
