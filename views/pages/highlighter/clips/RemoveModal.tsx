import { Button } from 'antd';
import { useState } from 'react';
import { SCRUB_HEIGHT } from 'services/highlighter/constants';
import type { HighlighterClip } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { CheckboxInput } from 'views/shared/inputs';
import { DialogHeader } from './DialogHeader';
import styles from './RemoveModal.module.css';
import { ScrubFrame } from './ScrubFrame';

interface RemoveModalProps {
  clip: HighlighterClip;
  streamId?: string;
  close: () => void;
  deleteClip: (paths: string[]) => void;
}

export function RemoveModal({ clip, streamId, close, deleteClip }: RemoveModalProps) {
  const [withSelected, setWithSelected] = useState(false);
  // The file of an unreadable clip has no tile to be seen on, and stays.
  const selected = useStoreState(() =>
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
      <ClipFan clips={clips} />
      <CheckboxInput
        label={$t('Delete all selected clips')}
        value={withSelected}
        onChange={setWithSelected}
      />
      <Button type="primary" danger block onClick={remove}>
        {$t('Delete')}
      </Button>
    </div>
  );
}

/** The first three of the clips that are about to be deleted, and how many they are. */
export function ClipFan({ clips }: { clips: HighlighterClip[] }) {
  const areMany = clips.length > 1;
  return (
    <div className={styles.fan}>
      {clips.slice(0, 3).map(({ path, scrubSprite }, place) => {
        const side = areMany ? place - 1 : 0;
        const transform = `rotate(${6 * side}deg) scale(1.2) translate(${9 * side}px, ${place === 1 ? 4 : 6}px)`;
        return (
          <ScrubFrame
            key={path}
            sprite={scrubSprite}
            height={SCRUB_HEIGHT / 2}
            className={styles.thumbnail}
            style={{ transform, zIndex: place === 1 ? 10 : 0 }}
          />
        );
      })}
      {areMany && (
        <span className={styles.count}>
          {$t('%{clipsAmountToDelete} clips selected for deletion', {
            clipsAmountToDelete: clips.length,
          })}
        </span>
      )}
    </div>
  );
}
