import { Inject, ViewHandler } from 'services/core';
import type { ScenesService } from 'services/scenes';
import type { Selection } from 'services/selection';
import type { ClipboardState } from './index';

export class ClipboardViews extends ViewHandler<ClipboardState> {
  @Inject() private scenesService!: ScenesService;

  /** What is left of the nodes that were copied in this collection; nothing when their scene is gone. */
  getCopiedNodes(): Selection | undefined {
    const { itemsSceneId, sceneNodesIds } = this.state;
    return this.scenesService.views.getScene(itemsSceneId)?.getSelection(sceneNodesIds);
  }

  hasItemsInUnloadedClipboard(): boolean {
    return this.state.unloadedCollectionClipboard.scenesNodes.current.length > 0;
  }

  hasFiltersInUnloadedClipboard(): boolean {
    return this.state.unloadedCollectionClipboard.filters.length > 0;
  }

  hasItems(): boolean {
    return this.hasItemsInUnloadedClipboard() || Boolean(this.getCopiedNodes()?.getSize());
  }

  hasFilters(): boolean {
    return this.state.filterIds.length > 0 || this.hasFiltersInUnloadedClipboard();
  }

  hasSystemClipboard(): boolean {
    return this.state.systemClipboard.files.length > 0;
  }

  hasData(): boolean {
    return this.hasItems() || this.hasSystemClipboard();
  }

  canDuplicate(): boolean {
    const sources = this.getCopiedNodes()?.getSources() ?? [];
    return this.hasItems() && !sources.some(({ doNotDuplicate }) => doNotDuplicate);
  }
}
