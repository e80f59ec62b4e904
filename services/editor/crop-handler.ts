import { Inject } from 'services/core';
import type { EditorCommandsService } from 'services/editor-commands';
import type { SceneItem } from 'services/scenes';
import type { Point } from 'util/item-geometry';
import { type Handle, isCorner } from './handles';
import type { MouseAction } from './mouse-action';
import { cropTo } from './resizing';

/** Crops the item at whose handle the mouse pulls. Corners crop nothing. */
export class CropHandler implements MouseAction {
  @Inject() private editorCommandsService!: EditorCommandsService;

  readonly cursor: string;

  constructor(
    private readonly item: SceneItem,
    private readonly handle: Handle,
  ) {
    this.cursor = handle.cursor;
  }

  move(pointer: Point): boolean {
    const { item, handle } = this;
    if (item.isDestroyed() || isCorner(handle)) return false;
    const { crop, position } = cropTo(item.rectangle, handle, pointer);
    this.editorCommandsService.executeCommand(
      'CropItemsCommand',
      item.getSelection(),
      crop,
      position,
      item.display,
    );
    return false;
  }
}
