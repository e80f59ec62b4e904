import { Subscription } from 'rxjs';
import { Inject } from 'services/core';
import type { Color } from 'services/customization/themes';
import type { WindowsService } from 'services/windows';
import { placeOverlay } from 'shell/client/embedded-page';
import { asNumber, asNumbers, asRecord, ifGiven } from 'util/arguments';
import { v4 as uuid } from 'uuid';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiMethod, Module } from '../module';

export interface ApiDisplayOptions {
  /** From the top left corner of the app's page. */
  position: { x: number; y: number };
  size: { x: number; y: number };
  paddingColor?: Color;
  paddingSize?: number;
}

interface DisplayEntry {
  displayId: string;
  options: ApiDisplayOptions;
  owner: ApiCallContext;
  /** Of the window that paints it, while the app's page is mounted. */
  windowId?: string;
  subscription: Subscription;
}

/** Each costs a window and the engine's time. */
const mostDisplaysOfAnApp = 4;

const asPoint = (value: unknown, name: string) => asNumbers(value, name, ['x', 'y']);
const asColor = (value: unknown, name: string) => asNumbers(value, name, ['r', 'g', 'b']);

/**
 * Shows the main canvas in an app's page. Every app may ask for that, so none gets the pictures: a
 * window of ours lies over its page and paints them.
 */
export class DisplayModule extends Module {
  readonly moduleName = 'Display';
  readonly permissions = [];

  @Inject() private windowsService!: WindowsService;

  private readonly displays = new Map<string, DisplayEntry>();
  /** The app of each window until that has closed: no app piles up orders for windows. */
  private readonly windowOwners = new Map<string, string>();

  constructor() {
    super();
    this.windowsService.windowDestroyed.subscribe(windowId => {
      if (!this.windowOwners.delete(windowId)) return;
      for (const entry of this.displays.values()) {
        // Others close windows too, as the load of a collection does.
        if (entry.windowId === windowId) entry.windowId = undefined;
        if (!entry.windowId) this.place(entry);
      }
    });
  }

  @apiMethod(disturbing)
  create(owner: ApiCallContext, given: unknown): string {
    const { position, size, paddingColor, paddingSize } = asRecord(given, 'options');
    const options = {
      position: asPoint(position, 'position'),
      size: asPoint(size, 'size'),
      paddingColor: ifGiven(paddingColor, 'paddingColor', asColor),
      paddingSize: Math.max(0, ifGiven(paddingSize, 'paddingSize', asNumber) ?? 0),
    };
    const own = [...this.displays.values()].filter(entry => entry.owner.app.id === owner.app.id);
    if (own.length >= mostDisplaysOfAnApp) {
      throw new Error(`An app can have ${mostDisplaysOfAnApp} displays at most!`);
    }
    // A call can cross the end of its page.
    if (owner.pageTransform.isStopped) throw new Error('The page has ended');

    const entry = { displayId: uuid(), options, owner, subscription: new Subscription() };
    this.displays.set(entry.displayId, entry);
    entry.subscription.add(owner.pageTransform.subscribe(() => this.place(entry)));
    entry.subscription.add(owner.documentEnded.subscribe(() => this.remove(entry)));
    return entry.displayId;
  }

  @apiMethod()
  resize(context: ApiCallContext, displayId: string, size: unknown) {
    const entry = this.find(context, displayId);
    entry.options.size = asPoint(size, 'size');
    this.place(entry);
  }

  @apiMethod()
  move(context: ApiCallContext, displayId: string, position: unknown) {
    const entry = this.find(context, displayId);
    entry.options.position = asPoint(position, 'position');
    this.place(entry);
  }

  @apiMethod()
  destroy(context: ApiCallContext, displayId: string) {
    this.remove(this.find(context, displayId));
  }

  private find({ app }: ApiCallContext, displayId: string) {
    const entry = this.displays.get(displayId);
    if (entry?.owner.app.id !== app.id) throw new Error(`The display ${displayId} does not exist!`);
    return entry;
  }

  private remove(entry: DisplayEntry) {
    entry.subscription.unsubscribe();
    this.displays.delete(entry.displayId);
    this.closeWindow(entry);
  }

  /** The shell keeps the window over the page, wherever that goes. */
  private place(entry: DisplayEntry) {
    const { owner, options } = entry;
    if (!owner.pageTransform.value.mounted) return this.closeWindow(entry);
    entry.windowId ??= this.openWindow(entry);
    if (!entry.windowId) return;
    const bounds = { ...options.position, width: options.size.x, height: options.size.y };
    placeOverlay(owner.webContentsId, entry.windowId, bounds);
  }

  private openWindow({ owner, options: { paddingColor, paddingSize } }: DisplayEntry) {
    const open = [...this.windowOwners.values()].filter(appId => appId === owner.app.id);
    if (open.length >= mostDisplaysOfAnApp) return undefined;
    const windowId = this.windowsService.createOneOffWindow({
      componentName: 'PlatformAppDisplay',
      queryParams: { paddingColor, paddingSize },
      title: owner.app.manifest.name,
      // It has no title bar then.
      isFullScreen: true,
      persistWebContents: true,
      show: false,
    });
    this.windowOwners.set(windowId, owner.app.id);
    return windowId;
  }

  private closeWindow(entry: DisplayEntry) {
    if (!entry.windowId) return;
    void this.windowsService.closeOneOffWindow(entry.windowId);
    entry.windowId = undefined;
  }
}
