import cx from 'classnames';
import { memo } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useController } from 'views/store';
import { RowActions, RowButton, RowTitle } from '../panel/row-parts';
import { SourceSelectorCtx } from './controller';
import { DualOutputSourceSelector } from './DualOutputSourceSelector';
import { getFolderIcon, type SourceNodeData } from './node-data';
import styles from './TreeNode.module.css';

function selectiveRecordingMetadata({ isStreamVisible, isRecordingVisible }: SourceNodeData) {
  if (isStreamVisible && isRecordingVisible) {
    return { icon: 'icon-smart-record', title: $t('Visible on both Stream and Recording') };
  }
  return isStreamVisible
    ? { icon: 'icon-broadcast', title: $t('Only visible on Stream'), staysVisible: true }
    : { icon: 'icon-studio', title: $t('Only visible on Recording'), staysVisible: true };
}

/** Opens and closes the folder. From the keys, the arrows do that. */
function FolderIcon({ id }: { id: string }) {
  const controller = useController(SourceSelectorCtx);
  const isOpen = controller.store.useState(state => state.expandedFoldersIds.includes(id));
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={isOpen ? $t('Close folder') : $t('Open folder')}
      className={cx(styles.icon, styles.folder)}
      onClick={event => {
        event.stopPropagation();
        controller.toggleFolder(id);
      }}
    >
      <i className={getFolderIcon(isOpen)} aria-hidden />
      <i className={getFolderIcon(true)} aria-hidden />
    </button>
  );
}

/** One folder or item. It watches its own fields, so that a change of one draws no other row. */
export const TreeNode = memo(({ id }: { id: string }) => {
  const controller = useController(SourceSelectorCtx);
  const node = useStoreState(() => controller.getNodeData(id));
  const isSelective = useStoreState(() => controller.selectiveRecordingEnabled);
  if (!node) return null;

  const { isLocked, isVisible, canShowActions } = node;
  return (
    <>
      {node.isFolder ? (
        <FolderIcon id={id} />
      ) : (
        <span className={styles.icon}>
          <i className={node.icon} aria-hidden />
        </span>
      )}
      <RowTitle rowKey={id} isDim={canShowActions && !isVisible}>
        {node.title}
      </RowTitle>
      <RowActions>
        {canShowActions && (
          <>
            {node.isGuestCamActive && (
              <i className={cx('fa fa-signal', styles.guest)} data-stays-visible aria-hidden />
            )}
            {node.isDualOutputActive && node.toggleAll && (
              <DualOutputSourceSelector nodeId={id} sceneId={node.sceneId} />
            )}
            {isSelective && (
              <RowButton
                {...selectiveRecordingMetadata(node)}
                aria-disabled={isLocked}
                onClick={() => controller.cycleSelectiveRecording(id)}
              />
            )}
            <RowButton
              icon={isLocked ? 'icon-lock' : 'icon-unlock'}
              title={$t('Lock/Unlock Source')}
              active={isLocked}
              staysVisible={isLocked}
              onClick={() => controller.toggleLock(id)}
            />
            <RowButton
              icon={isVisible ? 'icon-view' : 'icon-hide'}
              title={$t('Hide/Unhide')}
              active={!isVisible}
              staysVisible={!isVisible}
              onClick={() => controller.toggleVisibility(id, node.toggleAll)}
            />
          </>
        )}
        <RowButton
          icon="icon-trash"
          title={$t('Remove Sources from your Scene.')}
          onClick={event => {
            // With Control or Shift held, the row would add others to what is removed.
            event.stopPropagation();
            void controller.removeItems(id);
          }}
        />
        <RowButton
          icon="icon-settings"
          title={$t('Open the Source Properties.')}
          onClick={() => controller.sourceProperties(id)}
        />
      </RowActions>
    </>
  );
});
