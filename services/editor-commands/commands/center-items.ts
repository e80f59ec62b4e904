import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import type { CenteringAxis } from 'util/scalable-rectangle';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

/** Puts each item into the middle of its canvas; with an axis given, only along that one. */
export class CenterItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    private readonly axis?: CenteringAxis,
  ) {
    super(selection);
  }

  get description() {
    return $t('Center %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) {
      if (this.axis === undefined) item.centerOnScreen(item.display);
      else item.centerOnAxis(this.axis, item.display);
    }
  }
}
