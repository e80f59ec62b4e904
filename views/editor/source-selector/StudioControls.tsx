import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { IconButton } from 'views/shared/IconButton';
import { useController } from 'views/store';
import { PanelHeader, PanelSpacer, PanelTitle } from '../panel/Panel';
import { SourceSelectorCtx } from './controller';

/** The header of the source tree. */
export function StudioControls() {
  const controller = useController(SourceSelectorCtx);
  const { hasDualOutputSwitch, ...state } = useStoreState(() => ({
    hasDualOutputSwitch: controller.hasDualOutputSwitch,
    dualOutputTitle: controller.dualOutputTitle,
    isDualOutputActive: controller.isDualOutputActive,
    isSelective: controller.selectiveRecordingEnabled,
    isLocked: controller.selectiveRecordingLocked,
  }));
  return (
    <PanelHeader>
      <PanelTitle tooltip={$t('The building blocks of your scene. Also contains widgets.')}>
        {$t('Sources')}
      </PanelTitle>
      <IconButton
        icon="icon-add-circle"
        title={$t('Add a new Source to your Scene. Includes widgets.')}
        placement="bottomLeft"
        large
        onClick={controller.addSource}
      />
      <PanelSpacer />
      {hasDualOutputSwitch && (
        <IconButton
          icon="icon-dual-output"
          title={state.dualOutputTitle}
          placement="bottomRight"
          large
          active={state.isDualOutputActive}
          onClick={controller.toggleDualOutput}
        />
      )}
      <IconButton
        icon="icon-smart-record"
        title={$t('Toggle Selective Recording')}
        placement="bottomRight"
        large
        active={state.isSelective}
        aria-disabled={state.isLocked}
        onClick={controller.toggleSelectiveRecording}
      />
      <IconButton
        icon="icon-add-folder"
        title={$t('Add a Group so you can move multiple Sources at the same time.')}
        placement="bottomRight"
        large
        onClick={controller.addFolder}
      />
    </PanelHeader>
  );
}
