import { Button } from 'antd';
import type { DragEvent } from 'react';
import { SUPPORTED_FILE_TYPES } from 'services/highlighter/constants';
import { $t } from 'services/i18n';
import { chooseFiles, getFilePaths } from 'shell/client/files';
import { Services } from 'views/services';
import { hasExtension } from './file-names';

/** The view loads them when it sees them. */
function addClips(paths: string[], streamId?: string) {
  if (paths.length === 0) return;
  const clips = paths.map(path => ({ path }));
  Services.HighlighterService.actions.addClips(clips, streamId, 'Manual');
}

export async function addDroppedClips(event: DragEvent, streamId?: string) {
  const files = [...event.dataTransfer.files]
    .reverse()
    .filter(file => hasExtension(file.name, SUPPORTED_FILE_TYPES));
  if (files.length === 0) return;
  event.preventDefault();
  event.stopPropagation();
  addClips(await getFilePaths(files), streamId);
}

export function AddClip({ streamId }: { streamId?: string }) {
  async function choose() {
    const filters = [{ name: $t('Video Files'), extensions: [...SUPPORTED_FILE_TYPES] }];
    addClips(await chooseFiles({ kind: 'files', filters }), streamId);
  }
  return (
    <Button icon={<i className="icon-add-circle" aria-hidden />} onClick={choose}>
      {$t('Add Clip')}
    </Button>
  );
}
