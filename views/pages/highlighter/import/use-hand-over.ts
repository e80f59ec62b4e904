import { useEffect, useEffectEvent } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import type { ImportRequest } from './ImportFrame';

/** Takes the recording that a stream's end or the recordings page has left for the highlighter. */
export function useHandOver(shown: ImportRequest | null, show: (request: ImportRequest) => void) {
  const { HighlighterService, NavigationService } = Services;
  const waiting = useStoreState(() => HighlighterService.views.tempRecordingInfo);

  const take = useEffectEvent(({ recordingPath, streamInfo, source }: typeof waiting) => {
    if (!recordingPath) return;
    HighlighterService.actions.setTempRecordingInfo({});
    if (source) show({ videoPath: recordingPath, streamInfo, openedFrom: source });
  });
  useEffect(() => take(waiting), [waiting]);

  // The navigation that follows a hand-over can build this page anew, just after it has taken it.
  const leaveForSuccessor = useEffectEvent(() => {
    const { currentPage, params } = NavigationService.state;
    if (currentPage !== 'Highlighter' || params.view !== 'stream') return;
    if (!shown || shown.openedFrom === 'manual-import') return;
    const { videoPath: recordingPath, streamInfo, openedFrom: source } = shown;
    HighlighterService.actions.setTempRecordingInfo({ recordingPath, streamInfo, source });
  });
  useEffect(() => () => leaveForSuccessor(), []);
}
