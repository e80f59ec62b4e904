import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export class MoveItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    private readonly deltaPosition: Partial<Point>,
    display?: CanvasDisplay,
  ) {
    super(selection, display);
  }

  get description() {
    return $t('Move %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    const { x = 0, y = 0 } = this.deltaPosition;
    for (const item of this.items) {
      const { position } = item.transform;
      item.setTransform({ position: { x: position.x + x, y: position.y + y } });
    }
  }
}
