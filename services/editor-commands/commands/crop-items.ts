import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';
import type { Crop } from 'util/scalable-rectangle';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

/** Sides that the crop leaves out stay as they are. */
export class CropItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    private readonly crop: Partial<Crop>,
    private readonly position?: Point,
    display?: CanvasDisplay,
  ) {
    super(selection, display);
  }

  get description() {
    return $t('Crop %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    const { crop, position } = this;
    for (const item of this.items) item.setTransform({ crop, position });
  }
}
