import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { createElementView, ElementNotice } from './use-base-element';

/** What goes out differs from the editor's picture only under selective recording. */
function OutputPreview({ renderingMode }: { renderingMode: number }) {
  const isSelective = useStoreState(() => Services.StreamingService.state.selectiveRecording);
  if (isSelective) return <Display renderingMode={renderingMode} style={{ minHeight: 0 }} />;
  return (
    <ElementNotice>{$t('This element requires Selective Recording to be enabled')}</ElementNotice>
  );
}

export const StreamPreview = createElementView(() => <OutputPreview renderingMode={1} />);
export const RecordingPreview = createElementView(() => <OutputPreview renderingMode={2} />);
