/*
 * Supplies NameDialog with a proposal and a submit action for folders. A renameId selects
 * renaming; without it a folder is created.
 */
import { $t } from 'services/i18n';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { NameDialog } from './NameDialog';

interface Params {
  sceneId: string;
  renameId?: string;
  itemsToGroup?: string[];
}

/** Names a new folder of a scene, around the given nodes if any; or renames one. */
export default function NameFolder() {
  const { ScenesService, EditorCommandsService } = Services;
  const { sceneId, renameId, itemsToGroup } = useChildWindowParams<Params>();

  // A rename starts from the present name, or from an empty field if the scene or folder is gone.
  function proposeName() {
    if (!renameId) return ScenesService.suggestName('New Folder');
    return ScenesService.views.getScene(sceneId)?.getFolder(renameId)?.name ?? '';
  }

  async function submit(name: string) {
    const { executeCommand } = EditorCommandsService.actions.return;
    if (renameId) {
      await executeCommand('RenameFolderCommand', sceneId, renameId, name);
      return;
    }
    // With no nodes to group, the command gets no third argument at all; otherwise it gets a
    // selection built from their ids.
    const selection = itemsToGroup?.length
      ? [ScenesService.views.getScene(sceneId)?.getSelection(itemsToGroup)]
      : [];
    await executeCommand('CreateFolderCommand', sceneId, name, ...selection);
  }

  return (
    <NameDialog
      label={$t('Please enter the name of the folder')}
      proposeName={proposeName}
      onSubmit={submit}
    />
  );
}
