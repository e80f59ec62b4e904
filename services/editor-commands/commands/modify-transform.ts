import type { ItemTransform, SceneItem } from 'services/scenes';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { isDeepEqual } from 'util/deep-equal';
import { CombinableCommand } from '../command';

/** By the id of the item. */
type Transforms = Map<string, ItemTransform>;

/**
 * Changes how the selected items lie on their canvas; with a canvas given, only those on it. What the
 * mouse does to them in one go becomes one entry of the history.
 */
export abstract class ModifyTransformCommand extends CombinableCommand {
  private readonly startTransforms: Transforms;
  private endTransforms: Transforms | null = null;

  constructor(
    protected readonly selection: Selection,
    private readonly display?: CanvasDisplay,
  ) {
    super();
    selection.freeze();
    this.startTransforms = this.readTransforms();
  }

  protected abstract modifyTransform(): void;

  /** A redo repeats the result: the size of the canvas can have changed since. */
  execute() {
    if (this.endTransforms) {
      this.writeTransforms(this.endTransforms);
    } else {
      this.modifyTransform();
      this.endTransforms = this.readTransforms();
    }
  }

  rollback() {
    this.writeTransforms(this.startTransforms);
  }

  shouldCombine(other: this): boolean {
    const { selection } = other;
    return (
      other.display === this.display &&
      selection.sceneId === this.selection.sceneId &&
      isDeepEqual(selection.getIds(), this.selection.getIds())
    );
  }

  combine(other: this) {
    this.endTransforms = other.endTransforms;
  }

  /** Those that are there now: items can be removed, and come back. */
  protected get items(): SceneItem[] {
    return this.selection.getItems(this.display);
  }

  private readTransforms(): Transforms {
    return new Map(this.items.map(({ id, transform }) => [id, transform]));
  }

  private writeTransforms(transforms: Transforms) {
    for (const item of this.items) {
      const transform = transforms.get(item.id);
      if (transform) item.setTransform(transform);
    }
  }
}
