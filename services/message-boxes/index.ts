import { getServiceInstance, Inject, mutation, StatefulService } from 'services/core';
import type { WindowsService } from 'services/windows';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { isDeepEqual } from 'util/deep-equal';
import { v4 as uuid } from 'uuid';
import { offerToCopy } from './offer-to-copy';

interface Notice {
  type?: 'none' | 'info' | 'warning' | 'error';
  title?: string;
  message: string;
  /**
   * The window that shows it for as long as that one is open. Else the main window does, or the dialog
   * that lies over it.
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

export type OpenMessageBox = MessageBox & { id: string };

interface MessageBoxesState {
  /** Each window shows its own one after another, oldest first. */
  boxes: OpenMessageBox[];
}

/** Questions and notices for the user. */
export class MessageBoxesService extends StatefulService<MessageBoxesState> {
  static override initialState: MessageBoxesState = { boxes: [] };

  @Inject() private windowsService!: WindowsService;

  private answers = new Map<string, (button: number) => void>();

  override init() {
    getIpc().on('not-opened', (target: string) => void offerToCopy(this, target));
  }

  /**
   * Resolves to the index of the button that was pressed. With an id, the caller can answer it too.
   * A double click asks twice: the second question is answered by its harmless button.
   */
  async show(asked: MessageBox, id: string = uuid()): Promise<number> {
    const { frontWindow } = this.windowsService;
    const { windowId = 'main' } = asked;
    const box = { ...asked, windowId: windowId === 'main' ? frontWindow : windowId };
    const isOpen = this.state.boxes.some(open => isDeepEqual({ ...open, id }, { ...box, id }));
    if (box.cancelId !== undefined && isOpen) return box.cancelId;
    this.ADD_BOX({ ...box, id });
    // Who is in the window below answers with the next keys.
    if (box.windowId !== windowId && this.windowsService.isFocused(windowId)) {
      this.windowsService.setWindowOnTop(frontWindow);
    } else this.windowsService.askForAttention(box.windowId);
    return new Promise(resolve => this.answers.set(id, resolve));
  }

  answer(id: string, button: number) {
    this.REMOVE_BOX(id);
    this.answers.get(id)?.(button);
    this.answers.delete(id);
  }

  @mutation()
  private ADD_BOX(box: OpenMessageBox) {
    this.state.boxes.push(box);
  }

  @mutation()
  private REMOVE_BOX(id: string) {
    this.state.boxes = this.state.boxes.filter(box => box.id !== id);
  }
}

/** For views: asks in the calling window. Resolves to the index of the button that was pressed. */
export function showMessageBox(box: MessageBox): Promise<number> {
  const service = getServiceInstance<MessageBoxesService>('MessageBoxesService');
  return service.actions.return.show({ windowId: getStartRecord().windowId, ...box });
}
