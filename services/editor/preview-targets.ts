import { Inject } from 'services/core';
import type { SceneItem, ScenesService } from 'services/scenes';
import type { SelectionService } from 'services/selection';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { VideoSettingsService } from 'services/video-settings';
import type { WindowsService } from 'services/windows';
import type { Point } from 'util/item-geometry';
import type { Area } from 'util/rect';
import { getCatchArea, type Handle, handles, isOver } from './handles';
import type { EditorMouseEvent } from './mouse-action';
import { PreviewPicture } from './preview-picture';

/** The area in which the mouse takes hold of an item's handle. */
export interface ResizeRegion extends Area, Handle {
  item: SceneItem;
}

/** The mouse takes hold only of what the user sees. */
export const isInReach = (item: SceneItem): boolean =>
  item.isVisualSource && item.visible && !item.forceHidden;

export const findPlace = ({ item, position }: ResizeRegion): Point =>
  item.getBoundingRect().getOffsetFromOrigin(position);

/** Finds what lies under the pointer in the previews of the active scene. */
export class PreviewTargets {
  @Inject() private scenesService!: ScenesService;
  @Inject() private selectionService!: SelectionService;
  @Inject() private videoSettingsService!: VideoSettingsService;
  @Inject() private windowsService!: WindowsService;

  /** Where each preview shows its canvas, in device pixels. */
  readonly regions: Record<CanvasDisplay, Area> = {
    horizontal: { x: 0, y: 0, width: 0, height: 0 },
    vertical: { x: 0, y: 0, width: 0, height: 0 },
  };

  getPicture(display: CanvasDisplay): PreviewPicture {
    const canvas = this.videoSettingsService.baseResolutions[display];
    return new PreviewPicture(this.regions[display], canvas, this.scaleFactor);
  }

  /** In canvas units. */
  getPointer({ display, offsetX: x, offsetY: y }: EditorMouseEvent): Point {
    return this.getPicture(display).toCanvas({ x, y });
  }

  /** Topmost first; only those that the mouse can reach. */
  get sceneItems(): SceneItem[] {
    return (this.scenesService.views.activeScene?.getItems() ?? []).filter(isInReach);
  }

  /** Those of them that are selected. */
  get activeSources(): SceneItem[] {
    return this.selectionService.views.globalSelection.getItems().filter(isInReach);
  }

  get resizeRegions(): ResizeRegion[] {
    return this.activeSources.flatMap(item => {
      const pagePixel = this.getPicture(item.display).toCanvasLength(1);
      const area = item.getBoundingRect();
      return handles.map(handle => ({ item, ...handle, ...getCatchArea(handle, area, pagePixel) }));
    });
  }

  findItems(event: EditorMouseEvent): SceneItem[] {
    const pointer = this.getPointer(event);
    return this.sceneItems.filter(
      item => item.display === event.display && isOver(pointer, item.getBoundingRect()),
    );
  }

  findResizeRegion(event: EditorMouseEvent): ResizeRegion | undefined {
    const pointer = this.getPointer(event);
    return this.resizeRegions.find(
      region => region.item.display === event.display && isOver(pointer, region),
    );
  }

  /** The same event over the middle of the handle: the hand takes hold a little beside it. */
  centerOn(region: ResizeRegion, event: EditorMouseEvent): EditorMouseEvent {
    const [place, pointer] = [findPlace(region), this.getPointer(event)];
    const pagePixel = this.getPicture(event.display).toCanvasLength(1);
    return {
      ...event,
      offsetX: event.offsetX + (place.x - pointer.x) / pagePixel,
      offsetY: event.offsetY + (place.y - pointer.y) / pagePixel,
    };
  }

  private get scaleFactor(): number {
    return this.windowsService.state.main.scaleFactor;
  }
}
