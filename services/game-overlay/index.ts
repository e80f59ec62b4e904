import { join } from 'node:path';
import { Subject } from 'rxjs';
import { InitAfter, Inject, mutation, PersistentStatefulService } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import { getOS, OS } from 'services/utils/operating-system';
import type { WindowsService } from 'services/windows';
import { gameOverlay } from 'shell/client/game-overlay';
import { getStartRecord } from 'shell/client/ipc';
import { getEnvironment } from 'util/build-mode';
import { clamp } from 'util/clamp';
import type { Point } from 'util/item-geometry';
import { Mutex } from 'util/mutex';
import { warnOfFailure } from 'util/requests';
import { OverlayWindows } from './overlay-windows';
import {
  defaultPosition,
  isOnDisplay,
  type OverlayWindowName,
  windowNames,
  windowSizes,
} from './places';

export enum EGameOverlayState {
  Disabled = 'disabled',
  Enabled = 'enabled',
}

export enum EGameOverlayVisibility {
  Hidden = 'hidden',
  Visible = 'visible',
}

interface WindowProperties {
  /** Chosen by the user. */
  position: Point | null;
  /** The shell's, in this run. */
  id: number | null;
  enabled: boolean;
}

interface GameOverlayState {
  isEnabled: boolean;
  isShowing: boolean;
  isPreviewEnabled: boolean;
  /** The user is placing the windows. */
  previewMode: boolean;
  /** In percent. */
  opacity: number;
  windowProperties: Record<OverlayWindowName, WindowProperties>;
}

/** Chat and events on top of a game. Its windows open when it is first shown or placed. */
@InitAfter('UserService')
export class GameOverlayService extends PersistentStatefulService<GameOverlayState> {
  static override defaultState: GameOverlayState = {
    isEnabled: false,
    isShowing: false,
    isPreviewEnabled: true,
    previewMode: false,
    opacity: 100,
    windowProperties: {
      chat: { position: null, id: null, enabled: true },
      recentEvents: { position: null, id: null, enabled: true },
    },
  };

  static override filter(state: GameOverlayState): GameOverlayState {
    const { chat, recentEvents } = state.windowProperties;
    return {
      ...state,
      isShowing: false,
      previewMode: false,
      windowProperties: {
        chat: { ...chat, id: null },
        recentEvents: { ...recentEvents, id: null },
      },
    };
  }

  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  overlayStatusChanged = new Subject<EGameOverlayState>();
  overlayVisibilityChanged = new Subject<EGameOverlayVisibility>();

  /** While it runs. */
  private windows?: OverlayWindows;
  /** A start takes a second, in which the user can press the key again, or log out. */
  private readonly turns = new Mutex();

  override init() {
    if (getOS() === OS.Mac) return;
    super.init();
    this.userService.userLogout.subscribe(() => void this.setEnabled(false));
    // A login can also expire. Its chat ends, and the user's choice stays.
    this.userService.accountClosed.subscribe(() => this.inBackground(() => this.stop()));
  }

  get enabledWindows() {
    return this.windows ? windowNames.filter(name => this.propertiesOf(name).enabled) : [];
  }

  async setEnabled(isEnabled = true) {
    if (isEnabled && !this.userService.isLoggedIn) throw new Error('Nobody is logged in');
    this.SET_ENABLED(isEnabled);
    if (!isEnabled) await this.destroyOverlay();
    this.overlayStatusChanged.next(EGameOverlayState[isEnabled ? 'Enabled' : 'Disabled']);
  }

  toggleOverlay() {
    this.inBackground(async () => {
      await this.initializeOverlay();
      if (!this.state.isEnabled || (await gameOverlay.getStatus()) !== 'runing') return;
      if (this.state.previewMode) await this.changePreviewMode(false);
      if (this.state.isShowing) this.hideOverlay();
      else this.showOverlay();
    });
  }

  /** Starts an overlay that is switched on, if need be. */
  showOverlay() {
    if (!this.state.isEnabled) return;
    this.TOGGLE_OVERLAY(true);
    if (this.windows) void gameOverlay.show();
    else this.inBackground(() => this.initializeOverlay());
    this.usageStatisticsService.recordFeatureUsage('GameOverlay');
    this.overlayVisibilityChanged.next(EGameOverlayVisibility.Visible);
  }

  hideOverlay() {
    if (this.windows) void gameOverlay.hide();
    this.TOGGLE_OVERLAY(false);
    this.overlayVisibilityChanged.next(EGameOverlayVisibility.Hidden);
  }

  async setPreviewMode(previewMode: boolean) {
    await this.turns.do(() => this.changePreviewMode(previewMode));
  }

  async toggleWindowEnabled(name: OverlayWindowName) {
    if (!windowNames.includes(name)) throw new Error(`The overlay has no window "${name}"`);
    this.TOGGLE_WINDOW_ENABLED(name);
    const { enabled } = this.propertiesOf(name);
    const placeholder = this.windows?.placeholders[name];
    if (enabled && this.state.previewMode) placeholder?.show();
    else placeholder?.hide();
    await this.applyVisibility(name);
  }

  setOverlayOpacity(percent: number) {
    if (!Number.isFinite(percent)) throw new Error('The opacity must be a number');
    this.SET_OPACITY(clamp(percent, 0, 100));
    for (const name of windowNames) this.applyOpacity(name);
  }

  resetPosition() {
    for (const name of windowNames.filter(name => this.propertiesOf(name).enabled)) {
      this.SET_WINDOW_POSITION(name, null);
      void this.applyPosition(name);
    }
  }

  async destroy() {
    await this.destroyOverlay();
    this.overlayVisibilityChanged.next(EGameOverlayVisibility.Hidden);
  }

  async destroyOverlay() {
    await this.turns.do(() => this.stop());
  }

  private propertiesOf(name: OverlayWindowName) {
    return this.state.windowProperties[name];
  }

  private inBackground(work: () => Promise<void>) {
    this.turns.do(work).catch(failure => warnOfFailure('The game overlay has failed', failure));
  }

  private async initializeOverlay() {
    if (this.windows || !this.state.isEnabled || !this.userService.isLoggedIn) return;
    try {
      const logPath = join(getStartRecord().paths.userData, 'game-overlays.log');
      await gameOverlay.start(getEnvironment().TARVO_PREVIEW ? logPath : '');
      this.windows = new OverlayWindows(() => void this.applyVisibility('chat'));
      await this.createWindowOverlays(this.windows);
    } catch (failure) {
      // So that the next press of the key tries again.
      await this.stop();
      throw failure;
    }
    if (this.state.isShowing) await gameOverlay.show();
  }

  private async createWindowOverlays({ handles }: OverlayWindows) {
    for (const name of windowNames) {
      const id = (await gameOverlay.addHWND(handles[name])) ?? -1;
      if (id === -1) throw new Error('Error creating overlay');
      this.SET_WINDOW_ID(name, id);
      await this.applyPosition(name);
      this.applyOpacity(name);
      await this.applyVisibility(name);
    }
  }

  private async stop() {
    const { windows } = this;
    this.windows = undefined;
    for (const name of windowNames) this.SET_WINDOW_ID(name, null);
    this.SET_PREVIEW_MODE(false);
    this.TOGGLE_OVERLAY(false);
    if (!windows) return;
    await gameOverlay.stop();
    windows.destroy();
  }

  private async changePreviewMode(previewMode: boolean) {
    if (previewMode) await this.initializeOverlay();
    if (this.state.isShowing) this.hideOverlay();
    const { windows } = this;
    if (!windows || !this.state.isEnabled || previewMode === this.state.previewMode) return;
    this.SET_PREVIEW_MODE(previewMode);
    for (const name of this.enabledWindows) {
      const placeholder = windows.placeholders[name];
      if (previewMode) {
        placeholder.show();
        continue;
      }
      const bounds = placeholder.getBounds();
      placeholder.hide();
      if (!bounds) continue;
      this.SET_WINDOW_POSITION(name, { x: bounds.x, y: bounds.y });
      await this.moveOverlay(name, bounds);
    }
  }

  /** A stored position on a display that is gone is forgotten. */
  private determineStartPosition(name: OverlayWindowName): Point {
    const displays = this.windowsService.getDisplays();
    const { position } = this.propertiesOf(name);
    if (position && isOnDisplay(position, displays)) return position;
    this.SET_WINDOW_POSITION(name, null);
    return defaultPosition(name, this.windowsService.getMainWindowDisplay() ?? displays[0]);
  }

  private async applyPosition(name: OverlayWindowName) {
    if (!this.windows) return;
    const position = this.determineStartPosition(name);
    this.windows.placeholders[name].setBounds({ ...position, ...windowSizes[name] });
    await this.moveOverlay(name, position);
  }

  private async moveOverlay(name: OverlayWindowName, { x, y }: Point) {
    const { id } = this.propertiesOf(name);
    const { width, height } = windowSizes[name];
    if (id !== null) await gameOverlay.setPosition(id, x, y, width, height);
  }

  private async applyVisibility(name: OverlayWindowName) {
    const { id, enabled } = this.propertiesOf(name);
    const hasFailed = name === 'chat' && this.windows?.hasChatFailed;
    if (id !== null) await gameOverlay.setVisibility(id, enabled && !hasFailed);
  }

  private applyOpacity(name: OverlayWindowName) {
    const { id } = this.propertiesOf(name);
    if (id !== null) void gameOverlay.setTransparency(id, (this.state.opacity * 255) / 100);
  }

  @mutation()
  private TOGGLE_OVERLAY(isShowing: boolean) {
    this.state.isShowing = isShowing;
  }

  @mutation()
  private SET_ENABLED(isEnabled = true) {
    this.state.isEnabled = isEnabled;
  }

  @mutation()
  private SET_PREVIEW_MODE(previewMode = true) {
    this.state.previewMode = previewMode;
  }

  @mutation()
  private SET_WINDOW_ID(name: OverlayWindowName, id: number | null) {
    this.state.windowProperties[name].id = id;
  }

  @mutation()
  private SET_WINDOW_POSITION(name: OverlayWindowName, position: Point | null) {
    this.state.windowProperties[name].position = position;
  }

  @mutation()
  private TOGGLE_WINDOW_ENABLED(name: OverlayWindowName) {
    const properties = this.state.windowProperties[name];
    properties.enabled = !properties.enabled;
  }

  @mutation()
  private SET_OPACITY(opacity: number) {
    this.state.opacity = opacity;
  }
}
