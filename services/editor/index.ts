import { Subject } from 'rxjs';
import type { TcpServerService } from 'services/api/tcp-server';
import { Inject, mutation, StatefulService } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { EditorCommandsService } from 'services/editor-commands';
import type { ScenesService } from 'services/scenes';
import type { Selection, SelectionService } from 'services/selection';
import type { TransitionsService } from 'services/transitions';
import { getOS, OS } from 'services/utils/operating-system';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { WindowsService } from 'services/windows';
import type { Area } from 'util/rect';
import { CropHandler } from './crop-handler';
import { DragHandler } from './drag-handler';
import type { EditorMouseEvent, MouseAction } from './mouse-action';
import { PreviewTargets, type ResizeRegion } from './preview-targets';
import { ResizeHandler } from './resize-handler';

export type { EditorMouseEvent } from './mouse-action';

/** What a context menu of the editor is about. */
export interface EditMenuOptions {
  /** Without one, nothing can be pasted. */
  selectedSceneId?: string;
  selectedSourceId?: string;
  /** Offers what can be done with the selected nodes. */
  showSceneItemMenu?: boolean;
  showAudioMixerMenu?: boolean;
  /** The canvas that was clicked. */
  display?: CanvasDisplay;
}

interface EditorState {
  /** For the pointer over the previews. */
  cursor: string;
  /** The mouse is moving, resizing or cropping items. */
  changingPositionInProgress: boolean;
}

/** A hand that clicks is never quite still. In pixels of the page. */
const clickTolerance = 2;

const distance = (a: EditorMouseEvent, b: EditorMouseEvent) =>
  Math.hypot(a.pageX - b.pageX, a.pageY - b.pageY);

/** Edits the active scene with the mouse, in the previews. */
export class EditorService extends StatefulService<EditorState> {
  static override initialState: EditorState = {
    cursor: 'default',
    changingPositionInProgress: false,
  };

  @Inject() private scenesService!: ScenesService;
  @Inject() private selectionService!: SelectionService;
  @Inject() private customizationService!: CustomizationService;
  @Inject() private editorCommandsService!: EditorCommandsService;
  @Inject() private tcpServerService!: TcpServerService;
  @Inject() private transitionsService!: TransitionsService;
  @Inject() private windowsService!: WindowsService;

  /** Emits each time that a mouse button is released over a preview. */
  positionUpdateFinished = new Subject<void>();

  private targets = new PreviewTargets();
  /** Where the left button went down; null when it isn't held, or no longer does anything. */
  private press: EditorMouseEvent | null = null;
  /** Where it has pulled that to. */
  private lastMove: EditorMouseEvent | null = null;
  private action: MouseAction | null = null;
  private endAction: (() => void) | null = null;

  override init() {
    this.scenesService.sceneSwitched.subscribe(() => this.letGo());
    // The preview gets another place and size, by which the items would jump.
    this.transitionsService.studioModeChanged.subscribe(() => this.letGo());
    // The button may be released where nobody sees it.
    this.windowsService.mainBlurred.subscribe(() => this.letGo());
  }

  get sceneItems() {
    return this.targets.sceneItems;
  }

  get activeSources() {
    return this.targets.activeSources;
  }

  get resizeRegions() {
    return this.targets.resizeRegions;
  }

  /** The picture of the canvas has another place in its preview, in device pixels. */
  handleOutputResize(region: Area, display: CanvasDisplay) {
    this.targets.regions[display] = region;
  }

  handleMouseDown(event: EditorMouseEvent) {
    if (event.button === 0) {
      this.letGo(); // when the button was released where nobody saw it
      const region = this.targets.findResizeRegion(event);
      if (region) this.begin(this.createHandleAction(region, event));
      this.press = region ? this.targets.centerOn(region, event) : event;
    }
    this.updateCursor(event);
  }

  /** True when items can't go where the pointer is. */
  handleMouseMove(event: EditorMouseEvent): boolean {
    // The button was released where nobody saw it.
    if (!(event.buttons & 1)) this.letGo();
    const isRefused = event.buttons === 1 && this.pull(event);
    this.updateCursor(event);
    return isRefused;
  }

  /** After a right click, answers which menu the window is to show. */
  handleMouseUp(event: EditorMouseEvent): EditMenuOptions | undefined {
    // Another button, while the left one holds on.
    if (event.buttons & 1) return undefined;
    // The last moves may not have come yet, and won't count any more.
    if (!this.lastMove || distance(this.lastMove, event) > 0) this.pull(event);
    const isClick = !this.action && (this.press !== null || event.button !== 0);
    if (isClick) this.click(event);
    this.letGo();
    this.positionUpdateFinished.next();
    this.updateCursor(event);
    return isClick && event.button === 2 ? this.describeMenu(event) : undefined;
  }

  handleMouseEnter(event: EditorMouseEvent) {
    // The button was released elsewhere.
    if (event.buttons !== 1) this.letGo();
  }

  /** Where a click selects an item, this selects its folder, and the other way round. */
  handleMouseDblClick(event: EditorMouseEvent) {
    const [item] = this.targets.findItems(event);
    if (!item) return;
    const folder = item.getParent();
    if (this.selectsFolders && (!folder || folder.isSelected())) item.select();
    else folder?.select();
  }

  /** Puts the items back as they were when the button went down. */
  cancel() {
    if (this.action) this.editorCommandsService.takeBackJoined();
    this.letGo();
  }

  /** Ends what the mouse does with items, also before its button is released; that is then no click. */
  letGo() {
    this.press = null;
    this.lastMove = null;
    this.action = null;
    this.endAction?.();
    this.endAction = null;
  }

  private click(event: EditorMouseEvent) {
    const items = this.targets.findItems(event);
    const selectedIndex = items.findIndex(item => item.isSelected());
    const [topmost] = items;
    if (event.button === 2 && selectedIndex < 0) topmost?.select();
    if (event.button !== 0) return;
    if (!topmost) {
      this.selection.reset();
      return;
    }
    const node = (this.selectsFolders && topmost.getParent()) || topmost;
    const addsToSelection = getOS() === OS.Mac ? event.metaKey : event.ctrlKey;
    if (addsToSelection) {
      if (node.isSelected()) node.deselect();
      else node.addToSelection();
    } else if (selectedIndex >= 0 && items.length > 1) {
      // Each click goes one deeper, and from the lowest to the topmost again.
      items[(selectedIndex + 1) % items.length].select();
    } else node.select();
  }

  private describeMenu(event: EditorMouseEvent): EditMenuOptions {
    const item = this.targets.findItems(event).find(item => item.isSelected());
    return {
      selectedSceneId: this.scenesService.views.activeSceneId,
      display: event.display,
      ...(item && { showSceneItemMenu: true, selectedSourceId: item.sourceId }),
    };
  }

  private createHandleAction(region: ResizeRegion, event: EditorMouseEvent): MouseAction {
    // Many desktops take Alt and a drag for themselves, to move the window.
    return event.altKey || event.ctrlKey
      ? new CropHandler(region.item, region)
      : new ResizeHandler(this.getUnlocked(), event.display, region);
  }

  /** Selected items can be dragged from under others. */
  private createDrag(press: EditorMouseEvent): MouseAction | null {
    const items = this.targets.findItems(press);
    const item = items.find(item => item.isSelected()) ?? items[0];
    if (!item) return null;
    if (!item.isSelected()) {
      const node = item.getParent() ?? item;
      if (press.ctrlKey) node.addToSelection();
      else node.select();
    }
    const { display } = press;
    return new DragHandler(
      this.getUnlocked(),
      display,
      this.targets.getPicture(display),
      this.targets.getPointer(press),
    );
  }

  private begin(action: MouseAction) {
    this.action = action;
    this.SET_CHANGING_POSITION_IN_PROGRESS(true);
    this.tcpServerService.stopRequestsHandling(false);
    const separateCommands = this.editorCommandsService.joinCommands();
    this.endAction = () => {
      separateCommands();
      this.tcpServerService.startRequestsHandling();
      this.SET_CHANGING_POSITION_IN_PROGRESS(false);
    };
  }

  private pull(event: EditorMouseEvent): boolean {
    const { press } = this;
    const isFirst = !this.lastMove;
    if (!press || (isFirst && distance(press, event) <= clickTolerance)) return false;
    this.lastMove = event;
    if (isFirst && !this.action) {
      const drag = this.createDrag(press);
      if (drag) this.begin(drag);
    }
    // The pointer can have left the preview in which it went down, even for the other one.
    const pointer = this.targets.getPointer({
      ...press,
      offsetX: press.offsetX + event.pageX - press.pageX,
      offsetY: press.offsetY + event.pageY - press.pageY,
    });
    return this.action?.move(pointer, event) ?? false;
  }

  private updateCursor(event: EditorMouseEvent) {
    const handle = this.action ?? this.targets.findResizeRegion(event);
    const cursor =
      handle?.cursor ?? (this.targets.findItems(event).length > 0 ? '-webkit-grab' : 'default');
    if (cursor !== this.state.cursor) this.SET_CURSOR(cursor);
  }

  /** What the mouse changes of the selection: a locked item stays as it is. */
  private getUnlocked(): Selection {
    const { selection } = this;
    return selection.clone().deselect(selection.getItems().filter(({ locked }) => locked));
  }

  private get selection() {
    return this.selectionService.views.globalSelection;
  }

  private get selectsFolders(): boolean {
    return this.customizationService.state.folderSelection;
  }

  @mutation()
  private SET_CURSOR(cursor: string) {
    this.state.cursor = cursor;
  }

  @mutation()
  private SET_CHANGING_POSITION_IN_PROGRESS(changingPositionInProgress: boolean) {
    this.state.changingPositionInProgress = changingPositionInProgress;
  }
}
