import { Inject } from 'services/core';
import type * as internal from 'services/game-overlay';
import { warnOfFailure } from 'util/requests';
import { Fallback, Singleton } from '../markers';

const switchTo = (service: internal.GameOverlayService, isEnabled: boolean) =>
  void service
    .setEnabled(isEnabled)
    .catch(failure => warnOfFailure('The game overlay was not switched', failure));

@Singleton()
export class GameOverlayService {
  @Fallback() @Inject() private gameOverlayService!: internal.GameOverlayService;

  get overlayStatusChanged() {
    return this.gameOverlayService.overlayStatusChanged;
  }

  get overlayVisibilityChanged() {
    return this.gameOverlayService.overlayVisibilityChanged;
  }

  getModel() {
    const { isEnabled, isPreviewEnabled, isShowing } = this.gameOverlayService.state;
    return { isEnabled, isPreviewEnabled, isShowing };
  }

  enable() {
    switchTo(this.gameOverlayService, true);
  }

  disable() {
    switchTo(this.gameOverlayService, false);
  }

  show() {
    this.gameOverlayService.showOverlay();
  }

  hide() {
    this.gameOverlayService.hideOverlay();
  }
}
