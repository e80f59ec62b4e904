import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';
import { getGlobalSelection } from './selection-actions';

export class GroupMenu extends Menu {
  constructor() {
    super();
    const { ScenesService } = Services;
    const selection = getGlobalSelection();
    const { sceneId } = selection;
    const itemsToGroup = [...selection.getIds()];
    this.append({
      label: $t('Group into Folder'),
      enabled: selection.canGroupIntoFolder(),
      click: () => ScenesService.actions.showNameFolder({ sceneId, itemsToGroup }),
    });
    this.append({
      label: $t('Group into Scene'),
      enabled: itemsToGroup.length > 1,
      click: () => ScenesService.actions.showNameScene({ itemsToGroup }),
    });
  }
}
