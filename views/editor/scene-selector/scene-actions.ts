import { $t } from 'services/i18n';
import { showMessageBox } from 'services/message-boxes';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';

/** The picture of the editor, as opposed to that of the stream or the recording. */
const mainRendering = 0;

/** Asks first. */
export async function removeScene(sceneId: string) {
  const { EditorCommandsService, ScenesService } = Services;
  const scene = ScenesService.views.getScene(sceneId);
  if (!scene) return;
  const answer = await showMessageBox({
    type: 'warning',
    message: $t('Are you sure you want to remove %{sceneName}?', { sceneName: scene.name }),
    buttons: [$t('Cancel'), $t('OK')],
    cancelId: 0,
  });
  if (answer === 0) return;
  if (ScenesService.canRemoveScene()) {
    EditorCommandsService.actions.executeCommand('RemoveSceneCommand', sceneId);
  } else {
    await showMessageBox({ message: $t('There needs to be at least one scene.') });
  }
}

/** Its entries act on that scene, whichever is active: another one may be on air. */
export function showSceneMenu(sceneId: string) {
  const { ProjectorService, ScenesService, SourceFiltersService } = Services;
  const entries = [
    { label: $t('Duplicate'), click: () => ScenesService.actions.showDuplicateScene(sceneId) },
    { label: $t('Rename'), click: () => ScenesService.actions.showNameScene({ rename: sceneId }) },
    { label: $t('Remove'), click: () => removeScene(sceneId) },
    { label: $t('Filters'), click: () => SourceFiltersService.actions.showSourceFilters(sceneId) },
    {
      label: $t('Create Scene Projector'),
      click: () => ProjectorService.actions.createProjector(mainRendering, sceneId),
    },
  ];
  const menu = new Menu();
  for (const entry of entries) menu.append(entry);
  menu.popup();
}
