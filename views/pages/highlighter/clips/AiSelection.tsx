import { isAiClip } from 'services/highlighter/models';
import { getRoundDetails } from 'services/highlighter/rounds';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { type AiFilterOptions, aiFilterClips } from '../ai-selection/ai-filter';
import { getCombinedClipsDuration } from '../ai-selection/clip-order';
import { HighlightGenerator } from '../ai-selection/HighlightGenerator';

/** Enables the best clips of some rounds, and disables all others. Only where every find has a round. */
export function AiSelection({ streamId }: { streamId: string }) {
  const { HighlighterService } = Services;
  const { clips, game } = useStoreState(() => ({
    clips: HighlighterService.views.getClips(streamId),
    game: HighlighterService.views.getGameByStreamId(streamId),
  }));
  const hasRounds = clips.filter(isAiClip).every(clip => clip.aiInfo?.metadata?.round);
  if (!HighlighterService.aiHighlighterFeatureEnabled || !hasRounds) return null;

  function select(options: AiFilterOptions) {
    const current = HighlighterService.views.getClips(streamId);
    const selected = new Set(aiFilterClips(current, streamId, options).map(clip => clip.path));
    for (const { path, enabled } of current) {
      if (selected.has(path) === enabled) continue;
      if (enabled) HighlighterService.actions.disableClip(path);
      else HighlighterService.actions.enableClip(path, true);
    }
  }

  return (
    <HighlightGenerator
      game={game}
      combinedClipsDuration={getCombinedClipsDuration(clips)}
      roundDetails={getRoundDetails(clips)}
      emitSetFilter={select}
    />
  );
}
