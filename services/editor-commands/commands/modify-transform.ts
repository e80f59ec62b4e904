import type { SceneItem } from 'services/scenes';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { isDeepEqual } from 'util/deep-equal';
import { CombinableCommand } from '../command';

/** By the id of the item. */
type Places = Map<string, Pick<SceneItem, 'transform' | 'awaitedBox'>>;

/**
 * Changes how the selected items lie on their canvas; with a canvas given, only those on it. What the
 * mouse does to them in one go becomes one entry of the history.
 */
export abstract class ModifyTransformCommand extends CombinableCommand {
  private readonly startPlaces: Places;
  private endPlaces: Places | null = null;

  constructor(
    protected readonly selection: Selection,
    private readonly display?: CanvasDisplay,
  ) {
    super();
    selection.freeze();
    this.startPlaces = this.readPlaces();
  }

  protected abstract modifyTransform(): void;

  /** A redo repeats the result: the size of the canvas can have changed since. */
  execute() {
    if (this.endPlaces) {
      this.restore(this.endPlaces);
    } else {
      this.modifyTransform();
      this.endPlaces = this.readPlaces();
    }
  }

  rollback() {
    this.restore(this.startPlaces);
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
    this.endPlaces = other.endPlaces;
  }

  /** Those that are there now: items can be removed, and come back. */
  protected get items(): SceneItem[] {
    return this.selection.getItems(this.display);
  }

  private readPlaces(): Places {
    return new Map(
      this.items.map(({ id, transform, awaitedBox }) => [id, { transform, awaitedBox }]),
    );
  }

  private restore(places: Places) {
    for (const item of this.items) {
      const place = places.get(item.id);
      if (!place) continue;
      item.setTransform(place.transform);
      if (place.awaitedBox) item.fillBox(place.awaitedBox, item);
    }
  }
}
