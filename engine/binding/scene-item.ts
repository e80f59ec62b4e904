import type { Change, ItemState } from '../protocol';
import type { Input } from './input';
import { journal, type Recorded } from './journal';
import { toNumber } from './plain';
import type { Scene } from './scene';
import {
  findContext,
  horizontalId,
  type VideoContext,
  type VideoContextReference,
} from './video-context';

export interface Vector {
  x: number;
  y: number;
}

export interface Crop {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

type Placement = Omit<ItemState, 'id' | 'source'>;

const unmoved: Placement = {
  context: 0,
  x: 0,
  y: 0,
  scaleX: 1,
  scaleY: 1,
  rotation: 0,
  crop: { top: 0, right: 0, bottom: 0, left: 0 },
  visible: true,
  streamVisible: true,
  recordingVisible: true,
  scaleFilter: 0,
  blendingMode: 0,
  blendingMethod: 0,
  selected: false,
};

/** One place of an input in a scene, on the canvas that its `video` names. */
export class SceneItem implements Recorded {
  private readonly placement: Placement;

  constructor(
    private readonly scene: Scene,
    /** Unique in its scene. */
    readonly id: number,
    /** Null when the input didn't exist: the item then shows nothing. */
    readonly source: Input | null,
    placement?: Placement,
  ) {
    this.placement = placement
      ? { ...placement, selected: false }
      : { ...unmoved, context: findContext({ contextId: horizontalId })?.contextId ?? 0 };
  }

  get position(): Vector {
    return { x: this.placement.x, y: this.placement.y };
  }

  set position(position: Vector) {
    const { x, y } = this.placement;
    this.set({ x: toNumber(position?.x, x), y: toNumber(position?.y, y) });
  }

  get scale(): Vector {
    return { x: this.placement.scaleX, y: this.placement.scaleY };
  }

  /** A negative factor mirrors. */
  set scale(scale: Vector) {
    const { scaleX, scaleY } = this.placement;
    this.set({ scaleX: toNumber(scale?.x, scaleX), scaleY: toNumber(scale?.y, scaleY) });
  }

  get crop(): Crop {
    return { ...this.placement.crop };
  }

  set crop(crop: Crop) {
    const pixels = (side: keyof Crop) =>
      Math.max(0, Math.round(toNumber(crop?.[side], this.placement.crop[side])));
    this.set({
      crop: {
        top: pixels('top'),
        right: pixels('right'),
        bottom: pixels('bottom'),
        left: pixels('left'),
      },
    });
  }

  get rotation(): number {
    return this.placement.rotation;
  }

  set rotation(degrees: number) {
    const rotation = toNumber(degrees, this.placement.rotation) % 360;
    this.set({ rotation: rotation < 0 ? rotation + 360 : rotation });
  }

  get visible(): boolean {
    return this.placement.visible;
  }

  set visible(visible: boolean) {
    this.set({ visible: !!visible });
  }

  /** This one and `recordingVisible` count only while stream and recording are rendered apart. */
  get streamVisible(): boolean {
    return this.placement.streamVisible;
  }

  set streamVisible(streamVisible: boolean) {
    this.set({ streamVisible: !!streamVisible });
  }

  get recordingVisible(): boolean {
    return this.placement.recordingVisible;
  }

  set recordingVisible(recordingVisible: boolean) {
    this.set({ recordingVisible: !!recordingVisible });
  }

  get scaleFilter(): number {
    return this.placement.scaleFilter;
  }

  set scaleFilter(filter: number) {
    this.set({ scaleFilter: toNumber(filter, this.placement.scaleFilter) });
  }

  get blendingMode(): number {
    return this.placement.blendingMode;
  }

  set blendingMode(mode: number) {
    this.set({ blendingMode: toNumber(mode, this.placement.blendingMode) });
  }

  get blendingMethod(): number {
    return this.placement.blendingMethod;
  }

  set blendingMethod(method: number) {
    this.set({ blendingMethod: toNumber(method, this.placement.blendingMethod) });
  }

  /** The canvas that the item is drawn on; null while there is none. */
  get video(): VideoContext | null {
    return findContext({ contextId: this.placement.context });
  }

  /** Takes the context or any copy of it. Something else changes nothing. */
  set video(context: VideoContextReference | null | undefined) {
    const found = findContext(context);
    if (found) this.set({ context: found.contextId });
  }

  /** Only draws the marks for editing. */
  get selected(): boolean {
    return this.placement.selected;
  }

  set selected(selected: boolean) {
    this.set({ selected: !!selected });
  }

  remove() {
    this.scene.removeItem(this);
  }

  copyTo(scene: Scene, source: Input | null): SceneItem {
    return new SceneItem(scene, this.id, source, this.placement);
  }

  toState(): ItemState {
    return { id: this.id, source: this.source?.handle ?? 0, ...this.placement };
  }

  toChange(): Change {
    return { op: 'put-item', scene: this.scene.sceneInput.handle, item: this.toState() };
  }

  private set(patch: Partial<Placement>) {
    Object.assign(this.placement, patch);
    journal.touchPart(this, this.scene.sceneInput);
  }
}
