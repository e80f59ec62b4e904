import { Button } from 'antd';
import { useState } from 'react';
import { SCRUB_HEIGHT } from 'services/highlighter/constants';
import type { HighlighterClip } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { CheckboxInput } from 'views/shared/inputs';
import { useOnCreate } from 'views/store';
import { ClipFan } from './ClipFan';
import { DeletedFiles } from './DeletedFiles';
import { DialogHeader } from './DialogHeader';
import styles from './RemoveModal.module.css';

interface RemoveModalProps {
  clip: HighlighterClip;
  streamId?: string;
  close: () => void;
  deleteClip: (paths: string[]) => void;
}

export function RemoveModal({ clip, streamId, close, deleteClip }: RemoveModalProps) {
  const [withSelected, setWithSelected] = useState(false);
  // The tile of an unreadable clip shows no tick. A replay that is saved meanwhile was never selected.
  const selected = useOnCreate(() =>
    Services.HighlighterService.views
      .getClips(streamId)
      .filter(other => other.enabled && !other.deleted && other.path !== clip.path),
  );
  const clips = withSelected ? [...selected, clip] : [clip];

  function remove() {
    deleteClip(clips.map(({ path }) => path));
    close();
  }

  return (
    <div className={styles.dialog}>
      <DialogHeader title={$t('Delete clips')} onClose={close} />
      <div className={styles.doomed}>
        <ClipFan clips={clips} height={SCRUB_HEIGHT / 2} className={styles.thumbnail} />
        {clips.length > 1 && (
          <span className={styles.count}>
            {$t('%{clipsAmountToDelete} clips selected for deletion', {
              clipsAmountToDelete: clips.length,
            })}
          </span>
        )}
      </div>
      <CheckboxInput
        label={$t('Delete all selected clips')}
        value={withSelected}
        onChange={setWithSelected}
      />
      <DeletedFiles clips={clips} streamId={streamId} />
      <Button type="primary" danger block onClick={remove}>
        {$t('Delete')}
      </Button>
    </div>
  );
}
