import { Button } from 'antd';
import type { DragEvent } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { refuseEmptyDrop } from 'views/shared/empty-drops';
import { chooseVideos, getDroppedVideos, takeDroppedVideos } from './video-files';

/** The view loads them when it sees them. */
function addClips(paths: string[], streamId?: string) {
  if (paths.length === 0) return;
  const clips = paths.map(path => ({ path }));
  Services.HighlighterService.actions.addClips(clips, streamId, 'Manual');
}

export async function addDroppedClips(event: DragEvent, streamId?: string) {
  if (refuseEmptyDrop(event, $t('Add Clip'))) return;
  if (getDroppedVideos(event).length > 0) addClips(await takeDroppedVideos(event), streamId);
}

export function AddClip({ streamId }: { streamId?: string }) {
  const choose = async () => addClips(await chooseVideos('files'), streamId);
  return (
    <Button icon={<i className="icon-add-circle" aria-hidden />} onClick={choose}>
      {$t('Add Clip')}
    </Button>
  );
}
