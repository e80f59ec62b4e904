import { Inject } from 'services/core';
import type { FileManagerService } from 'services/file-manager';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { WindowsService } from 'services/windows';
import { within } from 'util/time';

const saveLimit = 10_000;
const questionId = 'last-save';
const Answer = { again: 0, close: 1 };

/** What the disk doesn't take at the end of the studio is lost, so the user can make room first. */
export class LastSave {
  @Inject() private fileManagerService!: FileManagerService;
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private windowsService!: WindowsService;

  private mayAsk = true;

  /** `saveScenes` answers what kept them from the disk. */
  constructor(private readonly saveScenes: () => Promise<string | undefined>) {}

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

  /** Answers what to tell the user when not everything is on disk. */
  private async attempt(): Promise<string | undefined> {
    const readMessage = (error: Error) => error.message;
    const scenes = await within(saveLimit, this.saveScenes()).catch(readMessage);
    if (scenes) {
      return $t(
        'Your scenes could not be saved. If you close the studio now, your latest changes are lost. Please check that the disk has free space.\n\n%{reason}',
        { reason: scenes },
      );
    }
    const files = this.fileManagerService.flushAll().then(() => undefined);
    const settings = await within(saveLimit, files).catch(readMessage);
    if (!settings) return undefined;
    return $t(
      'Your settings could not be saved. If you close the studio now, your latest changes are lost. Please check that the disk has free space.\n\n%{reason}',
      { reason: settings },
    );
  }

  private async ask(message: string): Promise<number> {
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
