import { $t } from 'services/i18n';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export class StretchToScreenCommand extends ModifyTransformCommand {
  get description() {
    return $t('Stretch %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) item.stretchToScreen(item.display);
  }
}
