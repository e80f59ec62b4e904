import type { Selection } from 'services/selection';
import { Command } from '../command';
import { type BringBack, removeNodes } from './removal';

/**
 * Adds nodes to a scene. A redo brings back the very same ones: what was done to them without a command,
 * such as a lock or a preset, would otherwise be lost.
 */
export abstract class AddNodesCommand extends Command {
  private bringBack?: BringBack;

  protected abstract selectAdded(): Selection;

  override redo() {
    this.bringBack?.();
  }

  rollback() {
    this.bringBack = removeNodes([this.selectAdded()]);
  }
}
