import { Button } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ButtonTooltip } from 'views/shared/ButtonTooltip';
import type { ModalRequest } from './ClipsViewModal';

interface PreviewExportButtonProps {
  streamId?: string;
  setModal: (request: ModalRequest) => void;
}

export function PreviewExportButton({ streamId, setModal }: PreviewExportButtonProps) {
  const { hasEnabled, hasHighlights } = useStoreState(() => {
    const streams = Services.HighlighterService.views.highlightedStreamsDictionary;
    return {
      hasEnabled: Services.HighlighterService.views
        .getClips(streamId)
        .some(clip => clip.enabled && !clip.deleted),
      hasHighlights: !!streamId && !!streams[streamId]?.highlights?.length,
    };
  });
  return (
    <>
      {hasHighlights && (
        <ButtonTooltip
          placement="bottom"
          title={$t('Export detected timecodes as markers for editing software')}
        >
          <Button onClick={() => setModal({ modal: 'exportMarkers' })}>
            {$t('Export Markers')}
          </Button>
        </ButtonTooltip>
      )}
      <ButtonTooltip
        placement="bottom"
        title={!hasEnabled && $t('Select at least one clip to preview your video')}
      >
        <Button disabled={!hasEnabled} onClick={() => setModal({ modal: 'preview' })}>
          {$t('Preview')}
        </Button>
      </ButtonTooltip>
      <ButtonTooltip
        placement="bottom"
        title={!hasEnabled && $t('Select at least one clip to export your video')}
      >
        <Button type="primary" disabled={!hasEnabled} onClick={() => setModal({ modal: 'export' })}>
          {$t('Export')}
        </Button>
      </ButtonTooltip>
    </>
  );
}
