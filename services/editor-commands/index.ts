import { Inject, mutation, StatefulService } from 'services/core';
import type { MessageBoxesService } from 'services/message-boxes';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { SelectionService } from 'services/selection';
import { shortcut } from 'services/shortcuts';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { Command } from './command';
import { CommandHistory, historyLimit } from './command-history';
import { type CommandArguments, type CommandName, type CommandResult, commands } from './commands';
import { ENudgeDirection } from './commands/nudge-items';

interface CommandMetadata {
  description: string;
}

interface EditorCommandsState {
  undoMetadata: CommandMetadata[];
  redoMetadata: CommandMetadata[];
  /** An asynchronous command has not finished yet. */
  operationInProgress: boolean;
}

const isPromise = (value: unknown): value is Promise<unknown> =>
  typeof (value as Promise<unknown> | undefined)?.then === 'function';

/** Carries out every change that the user can undo. */
export class EditorCommandsService extends StatefulService<EditorCommandsState> {
  static override initialState: EditorCommandsState = {
    undoMetadata: [],
    redoMetadata: [],
    operationInProgress: false,
  };

  @Inject() private selectionService!: SelectionService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private messageBoxesService!: MessageBoxesService;

  private history = new CommandHistory();

  override init() {
    super.init();
    // Commands of one collection mean nothing in another.
    this.sceneCollectionsService.collectionWillSwitch.subscribe(() => this.clear());
  }

  get nextUndo(): CommandMetadata | undefined {
    return this.state.undoMetadata.at(-1);
  }

  get nextRedo(): CommandMetadata | undefined {
    return this.state.redoMetadata.at(-1);
  }

  get nextUndoDescription(): string {
    return this.nextUndo?.description ?? '';
  }

  get nextRedoDescription(): string {
    return this.nextRedo?.description ?? '';
  }

  /** Returns what the command gives, or nothing when it became a part of the one before. */
  executeCommand<Name extends CommandName>(
    commandType: Name,
    ...commandArgs: CommandArguments<Name>
  ): CommandResult<Name> | undefined {
    this.history.undone.length = 0;
    this.CLEAR_REDO_METADATA();

    const CommandClass = commands[commandType] as unknown as new (...args: unknown[]) => Command;
    if (!CommandClass) throw new Error(`Unknown editor command: ${commandType}`);
    const command = new CommandClass(...commandArgs);
    const result = command.execute();
    if (isPromise(result)) void this.follow(result).catch(() => undefined);

    if (!this.history.add(command)) return undefined;
    this.PUSH_UNDO_METADATA({ description: command.description });
    if (this.history.done.length > historyLimit) {
      this.history.done.shift();
      this.SHIFT_UNDO_METADATA();
    }
    return result as CommandResult<Name>;
  }

  @shortcut('Ctrl+Z')
  undo() {
    if (this.state.operationInProgress || this.history.done.length === 0) return;
    this.usageStatisticsService.recordFeatureUsage('Undo');
    const command = this.history.done.pop()!;
    this.POP_UNDO_METADATA();
    if (!this.run(() => command.rollback(), 'undoing')) return;
    this.history.undone.push(command);
    this.PUSH_REDO_METADATA({ description: command.description });
  }

  @shortcut('Ctrl+Y')
  redo() {
    if (this.state.operationInProgress) return;
    const command = this.history.undone.pop();
    this.POP_REDO_METADATA();
    if (!command || !this.run(() => command.execute(), 'redoing')) return;
    this.history.done.push(command);
    this.PUSH_UNDO_METADATA({ description: command.description });
  }

  clear() {
    this.history.clear();
    this.CLEAR_UNDO_METADATA();
    this.CLEAR_REDO_METADATA();
  }

  @shortcut('ArrowLeft')
  nudgeActiveItemsLeft() {
    this.nudgeActiveItems(ENudgeDirection.Left);
  }

  @shortcut('ArrowRight')
  nudgeActiveItemsRight() {
    this.nudgeActiveItems(ENudgeDirection.Right);
  }

  @shortcut('ArrowUp')
  nudgeActiveItemsUp() {
    this.nudgeActiveItems(ENudgeDirection.Up);
  }

  @shortcut('ArrowDown')
  nudgeActiveItemsDown() {
    this.nudgeActiveItems(ENudgeDirection.Down);
  }

  private nudgeActiveItems(direction: ENudgeDirection) {
    const selection = this.selectionService.views.globalSelection;
    if (selection.getSize() === 0 || selection.isAnyLocked()) return;
    this.executeCommand('NudgeItemsCommand', selection, direction);
  }

  /** False when it failed at once. */
  private run(operation: () => unknown, name: string): boolean {
    try {
      const result = operation();
      if (isPromise(result)) this.follow(result).catch(error => this.reportFailure(error, name));
      return true;
    } catch (error) {
      this.reportFailure(error, name);
      return false;
    }
  }

  private async follow(operation: Promise<unknown>) {
    this.SET_OPERATION_IN_PROGRESS(true);
    try {
      await operation;
    } finally {
      this.SET_OPERATION_IN_PROGRESS(false);
    }
  }

  /** What the histories hold may no longer fit the scenes. */
  private reportFailure(error: unknown, name: string) {
    console.error(`An error occurred while ${name} the operation`, error);
    void this.messageBoxesService.show({
      type: 'error',
      title: 'Error',
      message: `An error occurred while ${name} the operation.`,
    });
    this.clear();
  }

  @mutation()
  private PUSH_UNDO_METADATA(metadata: CommandMetadata) {
    this.state.undoMetadata.push(metadata);
  }

  @mutation()
  private POP_UNDO_METADATA() {
    this.state.undoMetadata.pop();
  }

  @mutation()
  private SHIFT_UNDO_METADATA() {
    this.state.undoMetadata.shift();
  }

  @mutation()
  private CLEAR_UNDO_METADATA() {
    this.state.undoMetadata = [];
  }

  @mutation()
  private PUSH_REDO_METADATA(metadata: CommandMetadata) {
    this.state.redoMetadata.push(metadata);
  }

  @mutation()
  private POP_REDO_METADATA() {
    this.state.redoMetadata.pop();
  }

  @mutation()
  private CLEAR_REDO_METADATA() {
    this.state.redoMetadata = [];
  }

  @mutation()
  private SET_OPERATION_IN_PROGRESS(operationInProgress: boolean) {
    this.state.operationInProgress = operationInProgress;
  }
}
