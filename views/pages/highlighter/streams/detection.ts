import { EAiDetectionState, type HighlightedStream } from 'services/highlighter/models';
import { hasHost } from 'services/hosts/addresses';
import { Utils } from 'services/utils';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

export const isDetecting = (stream: HighlightedStream) =>
  stream.state.type === EAiDetectionState.IN_PROGRESS;

export const isAnyDetectionRunning = () =>
  Services.HighlighterService.views.highlightedStreams.some(isDetecting);

const canBeInstalled = () =>
  hasHost('highlighterBuilds') || Utils.getHighlighterEnvironment() === 'local';

export const useDetector = () =>
  useStoreState(() => {
    const { useAiHighlighter: isOn, highlighterVersion } = Services.HighlighterService.views;
    const isInstalled = highlighterVersion !== '';
    return { isOn, isInstalled, isOffered: isInstalled || canBeInstalled() };
  });

export const recordDetectorEvent = (event: { type: string; [name: string]: unknown }) =>
  Services.UsageStatisticsService.actions.recordAnalyticsEvent('AIHighlighter', event);
