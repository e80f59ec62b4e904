import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { useController } from 'views/store';
import { RowButton } from '../panel/row-parts';
import { SourceSelectorCtx } from './controller';

/** Shows or hides a row's node on each canvas by itself. */
export function DualOutputSourceSelector({ nodeId, sceneId }: { nodeId: string; sceneId: string }) {
  const controller = useController(SourceSelectorCtx);
  const { horizontal, vertical } = useStoreState(() => {
    const { views } = Services.DualOutputService;
    const { horizontalActive, verticalActive } = controller;
    // With the vertical canvas alone, the rows are its own nodes.
    const verticalId = horizontalActive ? views.getVerticalNodeId(nodeId) : nodeId;
    return {
      horizontal: horizontalActive && { isVisible: views.getIsHorizontalVisible(nodeId, sceneId) },
      vertical: verticalActive &&
        verticalId && { id: verticalId, isVisible: views.getIsVerticalVisible(nodeId, sceneId) },
    };
  });

  function toggle(id: string) {
    controller.toggleVisibility(id);
    controller.makeActive(id);
  }

  return (
    <>
      {horizontal && (
        <RowButton
          icon={horizontal.isVisible ? 'icon-desktop' : 'icon-desktop-hide'}
          title={horizontal.isVisible ? $t('Hide from Horizontal') : $t('Show in Horizontal')}
          onClick={() => toggle(nodeId)}
        />
      )}
      {vertical && (
        <RowButton
          icon={vertical.isVisible ? 'icon-phone-case' : 'icon-phone-case-hide'}
          title={vertical.isVisible ? $t('Hide from Vertical') : $t('Show in Vertical')}
          onClick={() => toggle(vertical.id)}
        />
      )}
    </>
  );
}
