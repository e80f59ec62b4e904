import type { SourceState } from '../protocol';
import { Filter } from './filter';
import { findFilterType } from './filter-types';
import { Input, InputFactory, inputs } from './input';
import { journal } from './journal';
import { type Crop, SceneItem } from './scene-item';
import { sceneType } from './source-types';
import {
  canvasResized,
  horizontalContext,
  horizontalId,
  type VideoContextReference,
} from './video-context';

/** The input that a scene also is, under the same name. */
class SceneInput extends Input {
  constructor(readonly scene: Scene) {
    super(scene.name, sceneType);
  }

  override get width(): number {
    return horizontalContext().video.baseWidth;
  }

  override get height(): number {
    return horizontalContext().video.baseHeight;
  }

  /** Its size is the canvas's. */
  override takeReport() {}

  canvasResized() {
    this.tellStudio();
  }

  protected override toState(): SourceState {
    return {
      kind: 'scene',
      name: this.name,
      items: this.scene.listItems().map(item => item.toState()),
      filters: this.filterStates(),
    };
  }

  protected override dispose() {
    this.scene.clear();
    super.dispose();
  }
}

canvasResized.add(contextId => {
  if (contextId !== horizontalId) return;
  for (const input of inputs.values()) if (input instanceof SceneInput) input.canvasResized();
});

/** Inputs placed on the canvases, one above the other. */
export class Scene {
  readonly sceneInput: Input;
  /** Bottom first. */
  private items: SceneItem[] = [];
  private lastItemId = 0;

  constructor(readonly name: string) {
    this.sceneInput = new SceneInput(this);
  }

  /** The new item is on top. */
  add(input: Input | Scene | null): SceneItem {
    const source = input ? asInput(input) : null;
    source?.hold();
    const item = new SceneItem(this, ++this.lastItemId, source);
    this.items.push(item);
    this.changed();
    return item;
  }

  findItem(id: number | string): SceneItem | null {
    return this.items.find(item => item.id === Number(id)) ?? null;
  }

  /** Both places are counted from the top. */
  moveItem(from: number, to: number) {
    const top = this.items.length - 1;
    const [item] = this.items.splice(top - from, from >= 0 && from <= top ? 1 : 0);
    if (!item) return;
    this.items.splice(Math.min(Math.max(top - to, 0), top), 0, item);
    this.changed();
  }

  /** Bottom first. */
  listItems(): SceneItem[] {
    return [...this.items];
  }

  /**
   * Shows the scene as it is now: the same inputs, in places that later changes don't move. That holds for
   * the scenes inside of it too.
   */
  copyAs(name: string, _kind?: number, copies = new Map<Scene, Scene>()): Scene {
    const copy = new Scene(name);
    copies.set(this, copy);
    copy.lastItemId = this.lastItemId;
    copy.items = this.items.map(item => {
      const inner = item.source instanceof SceneInput ? item.source.scene : null;
      const known = inner && copies.get(inner);
      const made = inner && !known ? inner.copyAs(`${name} ${inner.name}`, _kind, copies) : null;
      const source = (known ?? made)?.sceneInput ?? item.source;
      source?.hold();
      made?.release();
      return item.copyTo(copy, source);
    });
    for (const { id, name, enabled, settings } of this.sceneInput.filters) {
      const filter = new Filter(name, findFilterType(id)!, settings);
      filter.enabled = enabled;
      copy.sceneInput.addFilter(filter);
      filter.release();
    }
    return copy;
  }

  release() {
    this.sceneInput.release();
  }

  // What follows is for the scene's items and its input.

  changed() {
    journal.touch(this.sceneInput);
  }

  removeItem(item: SceneItem) {
    const index = this.items.indexOf(item);
    if (index < 0) return;
    this.items.splice(index, 1);
    this.changed();
    item.source?.letGo();
  }

  clear() {
    for (const item of this.items.splice(0)) item.source?.letGo();
  }
}

/** A scene can stand wherever its input can. */
export const asInput = (source: Input | Scene): Input =>
  source instanceof Scene ? source.sceneInput : source;

export const SceneFactory = {
  create(name: string): Scene {
    return new Scene(name);
  },

  fromName(name: string): Scene | null {
    const input = InputFactory.fromName(name);
    return input instanceof SceneInput ? input.scene : null;
  },
};

/** What the studio knows of an item when it loads or pastes one. Missing values take the defaults. */
interface SceneItemRecord {
  name: string;
  sourceId: string;
  id?: string;
  crop?: Crop | null;
  scaleX?: number | null;
  scaleY?: number | null;
  x?: number | null;
  y?: number | null;
  rotation?: number | null;
  visible?: boolean | null;
  streamVisible?: boolean | null;
  recordingVisible?: boolean | null;
  scaleFilter?: number | null;
  blendingMode?: number | null;
  blendingMethod?: number | null;
  video?: VideoContextReference | null;
  /** Both are the studio's own. */
  locked?: boolean | null;
  display?: string | null;
}

/** Puts many inputs into a scene, bottom first. There is one item for each record, in the same order. */
export function addItems(scene: Scene, records: SceneItemRecord[]): SceneItem[] {
  return records.map(record => {
    const item = scene.add(InputFactory.fromName(record.sourceId ?? record.name));
    const { x, y, scaleX, scaleY } = record;
    item.position = { x: x ?? 0, y: y ?? 0 };
    item.scale = { x: scaleX ?? 1, y: scaleY ?? 1 };
    if (record.crop) item.crop = record.crop;
    item.rotation = record.rotation ?? 0;
    item.visible = record.visible ?? true;
    item.streamVisible = record.streamVisible ?? true;
    item.recordingVisible = record.recordingVisible ?? true;
    item.scaleFilter = record.scaleFilter ?? 0;
    item.blendingMode = record.blendingMode ?? 0;
    item.blendingMethod = record.blendingMethod ?? 0;
    item.video = record.video;
    return item;
  });
}
