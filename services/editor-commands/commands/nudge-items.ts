import { $t } from 'services/i18n';
import type { Selection } from 'services/selection';
import { firstName } from './first-name';
import { ModifyTransformCommand } from './modify-transform';

export enum NudgeDirection {
  Left = 'left',
  Right = 'right',
  Up = 'up',
  Down = 'down',
}

const steps: Record<NudgeDirection, [axis: 'x' | 'y', pixels: number]> = {
  [NudgeDirection.Left]: ['x', -1],
  [NudgeDirection.Right]: ['x', 1],
  [NudgeDirection.Up]: ['y', -1],
  [NudgeDirection.Down]: ['y', 1],
};

export class NudgeItemsCommand extends ModifyTransformCommand {
  constructor(
    selection: Selection,
    private readonly direction: NudgeDirection,
  ) {
    super(selection);
  }

  get description() {
    return $t('Nudge %{sourceName}', { sourceName: firstName(this.selection) });
  }

  protected modifyTransform() {
    for (const item of this.items) item.setDeltaPos(...steps[this.direction]);
  }
}
