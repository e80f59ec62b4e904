/*
 * Supplies NameDialog with a proposal and a submit action for scenes. The window's parameters
 * choose the case, and rename comes first: when it is set, the other two are not looked at.
 */
import { $t } from 'services/i18n';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { NameDialog } from './NameDialog';

interface Params {
  rename?: string;
  sceneToDuplicate?: string;
  itemsToGroup?: string[];
}

/** Names a new scene, a copy, or one made of items of the active scene; or renames a scene. */
export default function NameScene() {
  const { ScenesService, SourcesService, EditorCommandsService } = Services;
  const { rename, sceneToDuplicate, itemsToGroup } = useChildWindowParams<Params>();

  // A copy starts from the name of its model and a group from that of the active scene, each
  // passed through suggestName. A plain new scene uses the translated default.
  function proposeName() {
    const getName = (id: string) => ScenesService.views.getScene(id)?.name ?? '';
    if (rename) return getName(rename);
    if (sceneToDuplicate) return SourcesService.views.suggestName(getName(sceneToDuplicate));
    const activeName = itemsToGroup && ScenesService.views.activeScene?.name;
    return SourcesService.views.suggestName(activeName ?? $t('New Scene'));
  }

  async function submit(name: string) {
    const { executeCommand } = EditorCommandsService.actions.return;
    if (rename) {
      await executeCommand('RenameSceneCommand', rename, name);
      return;
    }
    // Only the keys that apply are present, as spreading undefined adds nothing. The origin is
    // read before the new scene becomes active.
    const options = {
      ...(sceneToDuplicate && { duplicateItemsFromScene: sceneToDuplicate }),
      ...(itemsToGroup && {
        groupFromOrigin: {
          originSceneId: ScenesService.views.activeSceneId,
          originItemIds: itemsToGroup,
        },
      }),
    };
    const id = await executeCommand('CreateSceneCommand', name, options);
    ScenesService.actions.makeSceneActive(id);
  }

  return (
    <NameDialog
      label={$t('Please enter the name of the scene')}
      proposeName={proposeName}
      onSubmit={submit}
    />
  );
}
