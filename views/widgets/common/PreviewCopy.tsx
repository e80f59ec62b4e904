import { usePageHold } from 'views/hooks/use-page-hold';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import Display from 'views/shared/Display';

/** Shows a copy of the widget, which lives as long as this view, also while it is hidden. */
export function PreviewCopy({ sourceId, hidden }: { sourceId: string; hidden?: boolean }) {
  const { WidgetsService } = Services;
  usePageHold(holdId => WidgetsService.actions.holdPreview(sourceId, holdId));
  const previewId = useStoreState(
    () => WidgetsService.state.widgetSources[sourceId]?.previewSourceId,
  );
  return previewId && !hidden && <Display sourceId={previewId} />;
}
