import { type Helper, Inject, readState } from 'services/core';
import { FollowedRecord, FromRecord } from 'services/core/from-record';
import type { DualOutputService } from 'services/dual-output';
import type { SelectionService } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { assertIsDefined, getDefined } from 'util/defined';
import type { ScenesService } from './index';
import { childrenOf, findNode } from './node-tree';
import { isItem, type SceneNodeState, type ScenesState } from './records';
import type { Scene, SceneNode } from './scene';
import type { SceneItemFolder } from './scene-folder';
import type { SceneItem } from './scene-item';

/** What items and folders have in common: their place in the scene and in the selection. */
export abstract class SceneItemNode<State extends SceneNodeState> {
  @Inject() protected scenesService!: ScenesService;
  @Inject() protected selectionService!: SelectionService;
  @Inject() private dualOutputService!: DualOutputService;

  @FromRecord('state') readonly parentId!: string;
  @FromRecord('state') readonly display!: CanvasDisplay;

  abstract readonly sceneNodeType: State['sceneNodeType'];
  abstract readonly name: string;

  readonly #record: FollowedRecord<State>;

  constructor(
    readonly sceneId: string,
    readonly id: string,
  ) {
    this.#record = new FollowedRecord(() => findNode(this.sceneNodes, id) as State | undefined);
    assertIsDefined(this.state);
  }

  get state(): State {
    return this.#record.value;
  }

  isDestroyed(): boolean {
    return this.#record.isGone;
  }

  /** Finds the node from another window, or from outside the studio. */
  getResourceId(): string {
    return (this as unknown as Helper)._resourceId;
  }

  abstract getModel(): object;
  abstract remove(): void;
  abstract getItemIndex(): number;

  getScene(): Scene {
    return getDefined(this.scenesService.views.getScene(this.sceneId));
  }

  isItem(): this is SceneItem {
    return this.sceneNodeType === 'item';
  }

  isFolder(): this is SceneItemFolder {
    return this.sceneNodeType === 'folder';
  }

  get childrenIds(): string[] {
    return childrenOf(this.sceneNodes, this.id).map(({ id }) => id);
  }

  /** Makes the node the folder's first one; with an empty id it goes to the top of the scene. */
  setParent(folderId: string) {
    this.getScene().setParent(this.id, folderId);
  }

  /** The node keeps its place among the folder's nodes, so this is only for one that is about to go. */
  detachParent() {
    if (this.hasParent()) this.getScene().SET_PARENT(this.id, '');
  }

  getParent(): SceneItemFolder | null {
    return this.getScene().getFolder(this.parentId);
  }

  hasParent(): boolean {
    return this.parentId !== '';
  }

  /** The folders that hold the node, outermost first, and the node itself. */
  getPath(): string[] {
    return [...(this.getParent()?.getPath() ?? []), this.id];
  }

  /** What stands for the node on the other canvas. */
  getPartner(): SceneNode | null {
    const { views } = this.dualOutputService;
    return this.getScene().getNode(views.getDualOutputNodeId(this.id, this.sceneId) ?? '');
  }

  getNodeIndex(): number {
    return this.sceneNodes.indexOf(this.state);
  }

  placeAfter(nodeId: string) {
    this.getScene().placeAfter(this.id, nodeId);
  }

  placeBefore(nodeId: string) {
    this.getScene().placeBefore(this.id, nodeId);
  }

  getPrevNode(): SceneNode | null {
    return this.toNode(this.sceneNodes[this.getNodeIndex() - 1]);
  }

  getNextNode(): SceneNode | null {
    return this.toNode(this.sceneNodes[this.getNodeIndex() + 1]);
  }

  /** The one above it in the same folder. */
  getPrevSiblingNode(): SceneNode | null {
    return this.toNode(this.siblings[this.siblings.indexOf(this.state) - 1]);
  }

  getNextSiblingNode(): SceneNode | null {
    return this.toNode(this.siblings[this.siblings.indexOf(this.state) + 1]);
  }

  /** The nearest item above, whatever folder it is in. */
  getPrevItem(): SceneItem | null {
    const above = this.sceneNodes.slice(0, this.getNodeIndex());
    return this.toNode(above.findLast(isItem)) as SceneItem | null;
  }

  getNextItem(): SceneItem | null {
    const below = this.sceneNodes.slice(this.getNodeIndex() + 1);
    return this.toNode(below.find(isItem)) as SceneItem | null;
  }

  isSelected(): boolean {
    return this.selectionService.views.globalSelection.isSelected(this.id);
  }

  /** Selects nothing else. From a window, `sync` waits until the state has changed. */
  select(sync = false) {
    this.selectionService.views.globalSelection.select(this.id, sync);
  }

  addToSelection() {
    this.selectionService.views.globalSelection.add(this.id);
  }

  deselect() {
    this.selectionService.views.globalSelection.deselect(this.id);
  }

  protected get sceneNodes() {
    return readState<ScenesState>('ScenesService').scenes[this.sceneId]?.nodes ?? [];
  }

  private get siblings() {
    return childrenOf(this.sceneNodes, this.parentId);
  }

  private toNode(state: SceneNodeState | undefined): SceneNode | null {
    return state ? this.getScene().getNode(state.id) : null;
  }
}
