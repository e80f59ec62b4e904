import { App } from 'antd';
import { memo, useDeferredValue, useEffect, useMemo } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { AuthModal } from 'views/shared/AuthModal';
import { HelpTip } from 'views/shared/HelpTip';
import { Translate } from 'views/shared/Translate';
import { useController, useOnCreate } from 'views/store';
import { createElementView } from '../elements/use-base-element';
import { EmptyList } from '../panel/Panel';
import { RowTree } from '../panel/RowTree';
import { SourceSelectorController, SourceSelectorCtx } from './controller';
import { getFolderIcon, getTreeShape, type TreeShape } from './node-data';
import { StudioControls } from './StudioControls';
import { TreeNode } from './TreeNode';

/** At the icon of the first row, where a new folder stands. */
const tipPosition = { top: 32, left: 40, maxWidth: 'calc(100% - 40px)' };

const FolderHelpTip = () => (
  <HelpTip
    title={$t('Folder Expansion')}
    dismissableKey="SourceSelectorFolders"
    position={tipPosition}
  >
    <Translate
      message={$t('Wondering how to expand your folders? Just click on the <icon></icon> icon')}
    >
      <i slot="icon" className={getFolderIcon(false)} />
    </Translate>
  </HelpTip>
);

interface RowsProps {
  shape: TreeShape;
  selectedIds: string[];
  expandedIds: string[];
  rowToReveal?: { key: string };
}

const Rows = memo(({ shape, selectedIds, expandedIds, rowToReveal }: RowsProps) => {
  const controller = useController(SourceSelectorCtx);
  const entries = useMemo(() => controller.getTreeData(shape), [controller, shape]);
  return (
    <>
      <RowTree
        name="sources"
        label={$t('Sources')}
        entries={entries}
        renderRow={id => <TreeNode id={id} />}
        selectedKeys={selectedIds}
        openKeys={expandedIds}
        reveal={rowToReveal}
        onChoose={controller.makeActive}
        onOpen={controller.sourceProperties}
        onToggle={controller.toggleFolder}
        onMenu={controller.showContextMenu}
        onDrop={controller.handleSort}
      >
        <EmptyList>{$t('This scene is empty. Add a source, or drop a file here.')}</EmptyList>
      </RowTree>
      {shape.folderIds.length > 0 && <FolderHelpTip />}
    </>
  );
});

function ItemsTree() {
  const controller = useController(SourceSelectorCtx);
  const { shape, selectedIds, expandedIds, lastSelectedId } = useStoreState(() => ({
    shape: getTreeShape(),
    selectedIds: controller.selectionItemIds,
    lastSelectedId: controller.lastSelectedId,
    expandedIds: controller.store.expandedFoldersIds,
  }));
  const rowToReveal = controller.store.useState(state => state.rowToReveal);

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the selection
  useEffect(() => controller.expandSelectedFolders(), [lastSelectedId]);

  // Of many changes in a row, as when items are pasted, only the last is drawn.
  return (
    <Rows
      shape={useDeferredValue(shape)}
      selectedIds={useDeferredValue(selectedIds)}
      expandedIds={useDeferredValue(expandedIds)}
      rowToReveal={useDeferredValue(rowToReveal)}
    />
  );
}

function LoginPrompt() {
  const { store, handleShowModal, handleAuth } = useController(SourceSelectorCtx);
  return (
    <AuthModal
      prompt={$t('Please log in to enable dual output. Would you like to log in now?')}
      showModal={store.useState(state => state.showModal)}
      {...{ handleShowModal, handleAuth }}
    />
  );
}

function SourceSelector() {
  const { message } = App.useApp();
  const controller = useOnCreate(() => new SourceSelectorController(message.error));
  return (
    <SourceSelectorCtx value={controller}>
      <StudioControls />
      <ItemsTree />
      <LoginPrompt />
    </SourceSelectorCtx>
  );
}

/** The folders and items of the active scene. */
export const SourceSelectorElement = createElementView(SourceSelector, { x: 200, y: 120 });
