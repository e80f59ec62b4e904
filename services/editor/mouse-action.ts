import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Point } from 'util/item-geometry';

/** What a preview tells of the mouse. */
export interface EditorMouseEvent {
  /** Relative to the preview's element. All positions are in pixels of the page. */
  offsetX: number;
  offsetY: number;
  pageX: number;
  pageY: number;
  altKey: boolean;
  ctrlKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
  /** The one that has changed: 0 left, 1 middle, 2 right. */
  button: number;
  /** Those that are held, as bits. */
  buttons: number;
  /** The canvas that the preview shows. */
  display: CanvasDisplay;
}

/** What the mouse does to the selected items while its button is held. */
export interface MouseAction {
  cursor: string;
  /** With the pointer's place on the canvas where the button went down. True when it refuses to go there. */
  move(pointer: Point, event: EditorMouseEvent): boolean;
}
