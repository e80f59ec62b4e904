import { arrayMove } from '@dnd-kit/sortable';
import cx from 'classnames';
import { memo } from 'react';
import type { EGame } from 'services/highlighter/games';
import { showInFileManager } from 'shell/client/files';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import { SortableList, useSortableCell } from 'views/shared/SortableList';
import { ClipPreview } from './ClipPreview';
import styles from './ClipsView.module.css';
import type { ModalRequest } from './ClipsViewModal';
import { splitPath } from './file-names';

interface ClipGridProps {
  paths: string[];
  /** They have no place in the reel, and stand behind it until the user deletes them. */
  unreadable: string[];
  streamId?: string;
  onReorder: (paths: string[]) => void;
  setModal: (request: ModalRequest) => void;
}

export function ClipGrid({ paths, unreadable, streamId, onReorder, setModal }: ClipGridProps) {
  const game = useStoreState(() => Services.HighlighterService.views.getGameByStreamId(streamId));
  return (
    <Scrollable className={styles.clips}>
      <SortableList isGrid ids={paths} onMove={(from, to) => onReorder(arrayMove(paths, from, to))}>
        <div className={styles.grid}>
          {paths.map(path => (
            <Cell key={path} {...{ path, streamId, game, setModal }} />
          ))}
          {unreadable.map(path => (
            <div key={path} data-clip-id={path} className={styles.cell}>
              <Tile {...{ path, streamId, game, setModal }} />
            </div>
          ))}
        </div>
      </SortableList>
    </Scrollable>
  );
}

interface CellProps extends Pick<ClipGridProps, 'streamId' | 'setModal'> {
  path: string;
  game: EGame;
}

function Cell(props: CellProps) {
  const { isDragging, cellProps } = useSortableCell(props.path, splitPath(props.path).name);
  return (
    <div
      {...cellProps}
      data-clip-id={props.path}
      className={cx(styles.cell, { [styles.dragged]: isDragging })}
    >
      <Tile {...props} />
    </div>
  );
}

/** Every cell renders at each step of a drag; what it holds need not. */
const Tile = memo(({ path, streamId, game, setModal }: CellProps) => (
  <ClipPreview
    clipId={path}
    streamId={streamId}
    game={game}
    emitShowTrim={() => setModal({ modal: 'trim', clipId: path })}
    emitShowRemove={() => setModal({ modal: 'remove', clipId: path })}
    emitOpenFileInLocation={() => showInFileManager(path)}
  />
));
