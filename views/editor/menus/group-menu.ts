import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';
import { getGlobalSelection, getOnlyNode, running } from './selection-actions';

export class GroupMenu extends Menu {
  constructor() {
    super();
    const { ScenesService } = Services;
    const selection = getGlobalSelection();
    const { sceneId } = selection;
    const itemsToGroup = [...selection.getIds()];
    const group = getOnlyNode(selection);
    const folder = group?.isFolder() ? group : undefined;
    const scene = group?.isItem() && group.type === 'scene' ? group : undefined;
    this.append({
      label: $t('Group into Folder'),
      enabled: selection.canGroupIntoFolder(),
      click: () => ScenesService.actions.showNameFolder({ sceneId, itemsToGroup }),
    });
    this.append({
      label: $t('Ungroup Folder'),
      enabled: Boolean(folder),
      click: running('UngroupFolderCommand', sceneId, folder?.id ?? ''),
    });
    this.append({
      label: $t('Group into Scene'),
      enabled: selection.withoutPartners().getSize() > 1,
      click: () => ScenesService.actions.showNameScene({ itemsToGroup }),
    });
    this.append({
      label: $t('Ungroup Scene'),
      enabled: Boolean(scene),
      click: running('UngroupSceneCommand', scene?.id ?? ''),
    });
  }
}
