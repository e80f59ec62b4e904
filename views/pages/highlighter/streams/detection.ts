import { EAiDetectionState, type HighlightedStream } from 'services/highlighter/models';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

export const isDetecting = (stream: HighlightedStream) =>
  stream.state.type === EAiDetectionState.IN_PROGRESS;

export const isAnyDetectionRunning = () =>
  Services.HighlighterService.views.highlightedStreams.some(isDetecting);

export const useDetector = () =>
  useStoreState(() => ({
    isOn: Services.HighlighterService.views.useAiHighlighter,
    isInstalled: Services.HighlighterService.views.highlighterVersion !== '',
  }));

export const recordDetectorEvent = (event: { type: string; [name: string]: unknown }) =>
  Services.UsageStatisticsService.actions.recordAnalyticsEvent('AIHighlighter', event);
