import { mutation, StatefulService } from 'services/core';
import { v4 as uuid } from 'uuid';

export interface MessageBox {
  type?: 'none' | 'info' | 'warning' | 'error';
  title: string;
  message: string;
  /** Without any, "OK". */
  buttons?: string[];
}

interface MessageBoxesState {
  /** Shown one after another over the main window, oldest first. */
  boxes: (MessageBox & { id: string })[];
}

/** Questions and notices that the worker has for the user. */
export class MessageBoxesService extends StatefulService<MessageBoxesState> {
  static override initialState: MessageBoxesState = { boxes: [] };

  private answers = new Map<string, (button: number) => void>();

  /** Resolves to the index of the button that was pressed; closing a box presses the first one. */
  show(box: MessageBox): Promise<number> {
    const id = uuid();
    this.ADD_BOX({ ...box, id });
    return new Promise(resolve => this.answers.set(id, resolve));
  }

  answer(id: string, button: number) {
    this.REMOVE_BOX(id);
    this.answers.get(id)?.(button);
    this.answers.delete(id);
  }

  @mutation()
  private ADD_BOX(box: MessageBox & { id: string }) {
    this.state.boxes.push(box);
  }

  @mutation()
  private REMOVE_BOX(id: string) {
    this.state.boxes = this.state.boxes.filter(box => box.id !== id);
  }
}
