import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';

export class FiltersMenu extends Menu {
  constructor(sourceId: string) {
    super();
    const { SourceFiltersService, ClipboardService } = Services;
    this.append({
      label: $t('Edit Filters'),
      click: () => SourceFiltersService.actions.showSourceFilters(sourceId),
    });
    this.append({
      label: $t('Copy Filters'),
      enabled: SourceFiltersService.views.filtersBySourceId(sourceId).length > 0,
      click: () => ClipboardService.actions.copyFilters(sourceId),
    });
    this.append({
      label: $t('Paste Filters'),
      enabled: ClipboardService.views.hasFilters(),
      click: () => ClipboardService.actions.pasteFilters(sourceId),
    });
  }
}
