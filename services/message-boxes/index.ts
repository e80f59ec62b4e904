import { getServiceInstance, Inject, mutation, StatefulService } from 'services/core';
import type { WindowsService } from 'services/windows';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { isDeepEqual } from 'util/deep-equal';
import { sleep } from 'util/time';
import { v4 as uuid } from 'uuid';
import { offerToCopy } from './offer-to-copy';

const nextQuestionMilliseconds = 100;

interface Notice {
  type?: 'none' | 'info' | 'warning' | 'error';
  title?: string;
  message: string;
  /**
   * A further window that shows it for as long as that one is open. Else the main window does, or the
   * dialog that lies over it.
   */
  windowId?: string;
}

interface Choice {
  buttons: string[];
  /** Index of the harmless button: it has the focus at first, and closing the box presses it. */
  cancelId: number;
}

/** Without buttons it has one: "OK". */
export type MessageBox = Notice & (Choice | { [Name in keyof Choice]?: undefined });

export type OpenMessageBox = MessageBox & {
  id: string;
  /** Where it is in sight. */
  shownIn: string;
};

interface MessageBoxesState {
  /** Each window shows its own one after another, oldest first. */
  boxes: OpenMessageBox[];
}

/** Questions and notices for the user. */
export class MessageBoxesService extends StatefulService<MessageBoxesState> {
  static override initialState: MessageBoxesState = { boxes: [] };

  @Inject() private windowsService!: WindowsService;

  private answers = new Map<string, (button: number) => void>();
  /** Boxes that wait for an answer of the page that asked, by their id. */
  private askers = new Map<string, string>();
  /** Who had the keys before a box took them, by the window of the box. */
  private interrupted = new Map<string, string>();

  override init() {
    getIpc().on('not-opened', (target: string) => void offerToCopy(this, target));
    getIpc().on('page-ended', (windowId: string) => this.declineAllOf(windowId));
    this.windowsService.windowUpdated.subscribe(({ windowId, options }) => {
      if (!options.isShown) this.declineAllOf(windowId);
    });
    this.windowsService.windowDestroyed.subscribe(() => this.keepInSight());
    this.windowsService.frontChanged.subscribe(() => this.keepInSight());
    this.windowsService.mainFocused.subscribe(() => this.leadToQuestion());
  }

  /**
   * Resolves to the index of the button that was pressed. With an id, the caller can answer it too.
   * A double click asks twice: the second question is answered by its harmless button.
   */
  async show(asked: MessageBox, id: string = uuid()): Promise<number> {
    const shownIn = this.findPlace(asked);
    const isOpen = this.state.boxes.some(open =>
      isDeepEqual({ ...open, id, shownIn }, { ...asked, id, shownIn }),
    );
    if (asked.cancelId !== undefined && isOpen) return asked.cancelId;
    this.ADD_BOX({ ...asked, id, shownIn });
    this.showToUser(asked, shownIn);
    return new Promise(resolve => this.answers.set(id, resolve));
  }

  /** For a page. A choice is declined when the page ends, or the dialog in it, before the answer. */
  async showFor(windowId: string, asked: MessageBox): Promise<number> {
    const id = uuid();
    if (asked.cancelId !== undefined) this.askers.set(id, windowId);
    return this.show({ windowId, ...asked }, id).finally(() => this.askers.delete(id));
  }

  answer(id: string, button: number) {
    const shownIn = this.state.boxes.find(box => box.id === id)?.shownIn;
    this.REMOVE_BOX(id);
    this.answers.get(id)?.(button);
    this.answers.delete(id);
    if (shownIn) void this.returnKeys(shownIn);
  }

  /** An open dialog covers the middle of the main window. */
  private findPlace({ windowId = 'main' }: MessageBox): string {
    const { frontWindow, state } = this.windowsService;
    const isApart = windowId !== 'main' && windowId !== 'child' && state[windowId]?.isShown;
    return isApart ? windowId : frontWindow;
  }

  /** Dialogs open and close over a question that waits. */
  private keepInSight() {
    for (const box of this.state.boxes) {
      const shownIn = this.findPlace(box);
      if (shownIn === box.shownIn) continue;
      this.interrupted.delete(box.shownIn);
      this.MOVE_BOX(box.id, shownIn);
    }
  }

  /** Who is in the window below it answers with the next keys. Others keep theirs. */
  private showToUser({ windowId = 'main' }: MessageBox, shownIn: string) {
    const { windowsService } = this;
    const isBelow = windowId !== shownIn && windowsService.isFocused(windowId);
    const below = isBelow ? windowId : windowsService.findFullScreenOver(shownIn);
    if (!below) return windowsService.askForAttention(shownIn);
    this.interrupted.set(shownIn, below);
    windowsService.focusWindow(shownIn);
  }

  /** The main window waits for an answer that is given in the dialog. */
  private leadToQuestion() {
    const question = this.state.boxes.find(
      ({ id, shownIn }) => shownIn !== 'main' && this.askers.get(id) === 'main',
    );
    if (question) this.showToUser(question, question.shownIn);
  }

  private async returnKeys(shownIn: string) {
    // The answer may lead to the next question.
    await sleep(nextQuestionMilliseconds);
    if (this.state.boxes.some(box => box.shownIn === shownIn)) return;
    const windowId = this.interrupted.get(shownIn);
    this.interrupted.delete(shownIn);
    if (windowId && this.windowsService.isFocused(shownIn)) {
      this.windowsService.focusWindow(windowId);
    }
  }

  private declineAllOf(windowId: string) {
    for (const { id, cancelId = 0 } of this.state.boxes) {
      if (this.askers.get(id) === windowId) this.answer(id, cancelId);
    }
  }

  @mutation()
  private ADD_BOX(box: OpenMessageBox) {
    this.state.boxes.push(box);
  }

  @mutation()
  private MOVE_BOX(id: string, shownIn: string) {
    for (const box of this.state.boxes) if (box.id === id) box.shownIn = shownIn;
  }

  @mutation()
  private REMOVE_BOX(id: string) {
    this.state.boxes = this.state.boxes.filter(box => box.id !== id);
  }
}

/** For views: asks in the calling window. Resolves to the index of the button that was pressed. */
export function showMessageBox(box: MessageBox): Promise<number> {
  const service = getServiceInstance<MessageBoxesService>('MessageBoxesService');
  return service.actions.return.showFor(getStartRecord().windowId, box);
}
