import { ServiceHelper } from 'services/core';
import * as internal from 'services/selection';
import { getDefined } from 'util/defined';
import { Fallback, InjectFromExternalApi } from '../markers';
import type { Scene, ScenesService } from './scenes';
import type { SourcesService } from './sources';

/** Some nodes of a scene. What changes them, or answers with plain values, is lent as it is. */
@ServiceHelper('SelectionService')
export class Selection {
  @InjectFromExternalApi() private scenesService!: ScenesService;
  @InjectFromExternalApi() private sourcesService!: SourcesService;

  @Fallback() private readonly selection: internal.Selection;

  constructor(sceneId: string, nodeIds: string[] = []) {
    this.selection = new internal.Selection(sceneId, nodeIds);
  }

  /** Every request makes it anew, so its id has to name what is selected now. */
  get _constructorArgs(): unknown[] {
    return this.selection._constructorArgs;
  }

  get sceneId(): string {
    return this.selection.sceneId;
  }

  isDestroyed(): boolean {
    return this.selection.isDestroyed();
  }

  getModel() {
    const { lastSelectedId, selectedIds } = this.selection.state;
    return { lastSelectedId, selectedIds };
  }

  getScene(): Scene | null {
    return this.scenesService.getScene(this.sceneId);
  }

  add(ids: string[]) {
    this.selection.add(ids);
    return this;
  }

  select(ids: string[]) {
    this.selection.select(ids);
    return this;
  }

  deselect(ids: string[]) {
    this.selection.deselect(ids);
    return this;
  }

  reset() {
    this.selection.reset();
    return this;
  }

  invert() {
    this.selection.invert();
    return this;
  }

  selectAll() {
    this.selection.selectAll();
    return this;
  }

  clone(): Selection {
    return this.scene.getSelection(this.selection.getIds());
  }

  getItems() {
    return this.selection.getItems().map(({ id }) => this.scene.getItem(id));
  }

  getFolders() {
    return this.selection.getFolders().map(({ id }) => this.scene.getFolder(id));
  }

  getVisualItems() {
    return this.selection.getVisualItems().map(({ id }) => this.scene.getItem(id));
  }

  getInverted() {
    return this.selection.getInverted().map(({ id }) => this.scene.getNode(id));
  }

  getRootNodes() {
    return this.selection.getRootNodes().map(({ id }) => this.scene.getNode(id));
  }

  getLastSelected() {
    return this.scene.getNode(this.selection.getLastSelectedId() ?? '');
  }

  getSources() {
    return this.selection
      .getSources()
      .map(({ sourceId }) => this.sourcesService.getSource(sourceId));
  }

  copyTo(sceneId: string, folderId?: string, duplicateSources?: boolean) {
    this.selection.copyTo(sceneId, folderId, duplicateSources);
  }

  moveTo(sceneId: string, folderId?: string) {
    this.selection.moveTo(sceneId, folderId);
  }

  private get scene(): Scene {
    return getDefined(this.getScene());
  }
}
