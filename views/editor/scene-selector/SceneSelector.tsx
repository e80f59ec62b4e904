import { memo, useMemo } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useTree } from 'views/hooks/use-tree';
import { Services } from 'views/services';
import { DisplayToggle } from 'views/shared/DisplayToggle';
import { HelpTip } from 'views/shared/HelpTip';
import { IconButton } from 'views/shared/IconButton';
import { createElementView } from '../elements/use-base-element';
import { PanelHeader, PanelSpacer } from '../panel/Panel';
import { RowTree } from '../panel/RowTree';
import { RowActions, RowButton, RowTitle } from '../panel/row-parts';
import { CollectionDropdown } from './CollectionDropdown';
import { removeScene, showSceneMenu } from './scene-actions';

/** Under the title, which it tells the user to click. Flat, so that the tip on the login has room below. */
const tipPosition = { top: 28, left: 0, width: 'min(100%, 420px)' };

const TreeNode = memo(({ sceneId }: { sceneId: string }) => {
  const name = useStoreState(() => Services.ScenesService.state.scenes[sceneId]?.name ?? '');
  return (
    <>
      <RowTitle rowKey={sceneId}>{name}</RowTitle>
      <RowActions>
        <RowButton
          icon="icon-trash"
          title={$t('Remove Scene.')}
          onClick={event => {
            // The row would put the scene on air.
            event.stopPropagation();
            void removeScene(sceneId);
          }}
        />
      </RowActions>
    </>
  );
});

function SceneList() {
  const { ScenesService } = Services;
  const { treeSort } = useTree(true);
  const { entries, active } = useStoreState(() => ({
    entries: ScenesService.state.displayOrder.map(key => ({ key, isLeaf: true })),
    active: { key: ScenesService.state.activeSceneId },
  }));
  return (
    <RowTree
      name="scenes"
      label={$t('Scenes')}
      entries={entries}
      renderRow={key => <TreeNode sceneId={key} />}
      selectedKeys={useMemo(() => [active.key], [active])}
      reveal={active}
      onChoose={({ key }) => key !== active.key && ScenesService.actions.makeSceneActive(key)}
      onMenu={(key, event) => {
        event.preventDefault();
        event.stopPropagation();
        if (key) showSceneMenu(key);
      }}
      onDrop={drop =>
        ScenesService.actions.setSceneOrder(treeSort(drop, entries).map(({ key }) => key))
      }
    />
  );
}

function SceneSelector() {
  const { DualOutputService, ScenesService, TransitionsService } = Services;
  const dualOutputMode = useStoreState(() => DualOutputService.views.dualOutputMode);
  return (
    <>
      <PanelHeader>
        <CollectionDropdown />
        <IconButton
          icon="icon-add-circle"
          title={$t('Add a new Scene.')}
          placement="bottomLeft"
          large
          onClick={() => ScenesService.actions.showNameScene()}
        />
        <PanelSpacer />
        {dualOutputMode && <DisplayToggle />}
        <IconButton
          icon="icon-transition"
          title={$t('Edit Scene Transitions.')}
          placement="bottomRight"
          large
          onClick={() => TransitionsService.actions.showSceneTransitions()}
        />
      </PanelHeader>
      <SceneList />
      <HelpTip
        title={$t('Scene Collections')}
        dismissableKey="SceneCollectionsHelpTip"
        arrowPosition="top"
        position={tipPosition}
      >
        {$t(
          'This is where your Scene Collections live. Clicking the title will dropdown a menu where you can view & manage.',
        )}
      </HelpTip>
    </>
  );
}

/** The scenes of the active collection, and the way to the other collections. */
export const SceneSelectorElement = createElementView(SceneSelector, { x: 200, y: 120 });
