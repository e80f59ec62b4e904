import { EAiDetectionState, type HighlightedStream } from 'services/highlighter/models';
import { Services } from 'views/services';

export const isDetecting = (stream: HighlightedStream) =>
  stream.state.type === EAiDetectionState.IN_PROGRESS;

export const isAnyDetectionRunning = () =>
  Services.HighlighterService.views.highlightedStreams.some(isDetecting);

export const recordDetectorEvent = (event: { type: string; [name: string]: unknown }) =>
  Services.UsageStatisticsService.actions.recordAnalyticsEvent('AIHighlighter', event);
