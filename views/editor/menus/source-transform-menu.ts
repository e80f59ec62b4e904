import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video';
import { CenteringAxis } from 'util/scalable-rectangle';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';
import { getGlobalSelection, running } from './selection-actions';

/** With a canvas, it leaves the selected items of the other one alone. */
export class SourceTransformMenu extends Menu {
  constructor(display?: CanvasDisplay) {
    super();
    const selected = getGlobalSelection();
    const items = selected.clone().select(selected.getItems(display));
    const single = items.withoutPartners();
    const add = (label: string, click: () => void) => this.append({ label, click });

    this.append({
      label: $t('Edit Transform'),
      enabled: single.isSceneItem(),
      click: () =>
        Services.SelectionService.actions.openEditTransform(single.getItems()[0].display),
    });
    add($t('Reset Transform'), running('ResetTransformCommand', items));
    this.append({ type: 'separator' });
    add($t('Flip Vertical'), running('FlipItemsCommand', items, 'y'));
    add($t('Flip Horizontal'), running('FlipItemsCommand', items, 'x'));
    this.append({ type: 'separator' });
    add($t('Stretch to Screen'), running('StretchToScreenCommand', items));
    add($t('Fit to Screen'), running('FitToScreenCommand', items));
    add($t('Center on Screen'), running('CenterItemsCommand', items));
    add($t('Center Horizontal'), running('CenterItemsCommand', items, CenteringAxis.X));
    add($t('Center Vertical'), running('CenterItemsCommand', items, CenteringAxis.Y));
    this.append({ type: 'separator' });
    add($t('Rotate 90 Degrees CW'), running('RotateItemsCommand', items, 90));
    add($t('Rotate 90 Degrees CCW'), running('RotateItemsCommand', items, -90));
    add($t('Rotate 180 Degrees'), running('RotateItemsCommand', items, 180));
  }
}
