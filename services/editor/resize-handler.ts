import { Inject } from 'services/core';
import type { EditorCommandsService } from 'services/editor-commands';
import type { Selection } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';
import { getAnchor, type Handle } from './handles';
import type { EditorMouseEvent, MouseAction } from './mouse-action';
import { getScaleFactors } from './resizing';

/** Scales the selected items of a canvas together, by a handle of one of them. */
export class ResizeHandler implements MouseAction {
  @Inject() private editorCommandsService!: EditorCommandsService;

  readonly cursor: string;

  constructor(
    private readonly selection: Selection,
    private readonly display: CanvasDisplay,
    private readonly handle: Handle,
  ) {
    this.cursor = handle.cursor;
  }

  move(pointer: Point, { shiftKey }: EditorMouseEvent): boolean {
    const { selection, display, handle } = this;
    const area = selection.getBoundingRect(display);
    if (!area) return false;
    // The sides of a tilted item don't follow those of the area.
    const isTilted = selection
      .getItems(display)
      .some(({ transform }) => transform.rotation % 90 !== 0);
    this.editorCommandsService.executeCommand(
      'ResizeItemsCommand',
      selection,
      getScaleFactors(area, handle, pointer, !shiftKey || isTilted),
      getAnchor(handle),
      display,
    );
    return false;
  }
}
