import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { WindowsService } from 'services/windows';
import { within } from 'util/time';

const saveLimit = 10_000;
const questionId = 'last-save';
const Answer = { again: 0, close: 1 };

/** What the disk doesn't take at the end of the studio is lost, so the user can make room first. */
export class LastSave {
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private windowsService!: WindowsService;

  private mayAsk = true;

  /** `save` answers what kept it from the disk. */
  constructor(private readonly save: () => Promise<string | undefined>) {}

  async run() {
    let failure = await this.attempt();
    while (failure && this.mayAsk && (await this.ask(failure)) === Answer.again) {
      failure = await this.attempt();
    }
  }

  /** Nobody may be there to answer. */
  stopAsking() {
    this.mayAsk = false;
    this.messageBoxesService.answer(questionId, Answer.close);
  }

  private attempt() {
    return within(saveLimit, this.save()).catch((error: Error) => error.message);
  }

  private async ask(reason: string): Promise<number> {
    const message = $t(
      'Your scenes could not be saved. If you close the studio now, your latest changes are lost. Please check that the disk has free space.\n\n%{reason}',
      { reason },
    );
    const answer = this.messageBoxesService.show(
      {
        type: 'error',
        message,
        buttons: [$t('Try again'), $t('Close without saving')],
        cancelId: Answer.again,
      },
      questionId,
    );
    this.windowsService.setWindowOnTop('main');
    await answer;
    this.windowsService.hideMainWindow();
    return answer;
  }
}
