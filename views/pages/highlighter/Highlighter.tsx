import { useEffect, useState } from 'react';
import { EHighlighterView } from 'services/highlighter/models';
import { useSubscription } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ClipsView } from './clips/ClipsView';
import { SettingsView } from './settings/SettingsView';
import { StreamView } from './streams/StreamView';
import { UpdateModal } from './UpdateModal';
import type { ViewRequest } from './view-request';

const { CLIPS, SETTINGS, STREAM } = EHighlighterView;

function chooseFirstView(asked?: string) {
  if (asked) return asked === SETTINGS ? SETTINGS : STREAM;
  const { views, aiHighlighterFeatureEnabled } = Services.HighlighterService;
  if (views.clips.length === 0) return SETTINGS;
  return aiHighlighterFeatureEnabled && views.highlightedStreams.length > 0 ? STREAM : CLIPS;
}

async function updateDetector() {
  const { actions, views, aiHighlighterFeatureEnabled } = Services.HighlighterService;
  if (!aiHighlighterFeatureEnabled) return;
  const isWanted = views.useAiHighlighter;
  if ((await actions.return.isNewVersionAvailable()) && isWanted) actions.startUpdater();
}

function StreamClips({ id, emitSetView }: { id?: string; emitSetView: (to: ViewRequest) => void }) {
  const streamTitle = useStoreState(() =>
    id ? Services.HighlighterService.views.highlightedStreamsDictionary[id]?.title : '',
  );
  return <ClipsView {...{ id, streamTitle, emitSetView }} />;
}

/** The page of the highlighter: its streams, the clips of one or of all, or its settings. */
export default function Highlighter({ params }: { params?: { view?: string } }) {
  const { HighlighterService, NavigationService, UsageStatisticsService } = Services;
  const [shown, show] = useState<ViewRequest>(() => ({ view: chooseFirstView(params?.view) }));
  useEffect(() => {
    updateDetector().catch(error => console.error('The detector was not checked', error));
  }, []);
  useEffect(
    () => UsageStatisticsService.actions.recordShown('HighlighterTab', shown.view),
    [shown],
  );
  // New parameters build the page anew. The same ones again don't, though another view may be shown by now.
  useSubscription(NavigationService.navigated, ({ currentPage, params: { view: asked } }) => {
    if (currentPage !== 'Highlighter' || !asked || asked !== params?.view) return;
    const view = chooseFirstView(params.view);
    show(current => (current.view === view ? current : { view }));
  });

  return (
    <>
      {shown.view === STREAM && <StreamView emitSetView={show} />}
      {shown.view === CLIPS && <StreamClips key={shown.id} id={shown.id} emitSetView={show} />}
      {shown.view === SETTINGS && <SettingsView emitSetView={show} />}
      {HighlighterService.aiHighlighterFeatureEnabled && <UpdateModal />}
    </>
  );
}
