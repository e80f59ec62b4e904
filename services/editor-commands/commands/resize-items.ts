import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

/** Scales the items about one point: a relative position in the area that they cover together. */
export class ResizeItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    private readonly deltaScale: Point,
    private readonly origin: Point,
    display?: CanvasDisplay,
  ) {
    super(selection, display);
  }

  get description() {
    return $t('Resize %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    this.selection.getScene()?.getSelection(this.items).scale(this.deltaScale, this.origin);
  }
}
