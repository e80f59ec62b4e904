import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export class RotateItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    /** Clockwise, from where the items are. */
    private readonly degrees: number,
  ) {
    super(selection);
  }

  get description() {
    return $t('Rotate %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) item.rotate(this.degrees);
  }
}
