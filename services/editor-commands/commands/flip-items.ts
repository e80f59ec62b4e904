import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export class FlipItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    /** On `x`, left and right change places. */
    private readonly axis: 'x' | 'y',
  ) {
    super(selection);
  }

  get description() {
    return $t('Flip %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) {
      if (this.axis === 'x') item.flipX();
      else item.flipY();
    }
  }
}
