import { $t } from 'services/i18n';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export class FitToScreenCommand extends ModifyTransformCommand {
  get description() {
    return $t('Fit %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) item.fitToScreen(item.display);
  }
}
