import { Subject } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';

export enum EGameOverlayState {
  Disabled = 'disabled',
  Enabled = 'enabled',
}

export enum EGameOverlayVisibility {
  Hidden = 'hidden',
  Visible = 'visible',
}

interface GameOverlayState {
  isEnabled: boolean;
  isPreviewEnabled: boolean;
  isShowing: boolean;
  previewMode: boolean;
}

/** Chat and events on top of a game. It keeps its switches, but nothing is shown there yet. */
export class GameOverlayService extends StatefulService<GameOverlayState> {
  static override initialState: GameOverlayState = {
    isEnabled: false,
    isPreviewEnabled: true,
    isShowing: false,
    previewMode: false,
  };

  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private userService!: UserService;

  overlayStatusChanged = new Subject<EGameOverlayState>();
  overlayVisibilityChanged = new Subject<EGameOverlayVisibility>();

  async setEnabled(isEnabled = true) {
    if (isEnabled && !this.userService.isLoggedIn) throw new Error('Nobody is logged in');
    this.UPDATE({ isEnabled, isShowing: isEnabled && this.state.isShowing });
    this.overlayStatusChanged.next(EGameOverlayState[isEnabled ? 'Enabled' : 'Disabled']);
  }

  showOverlay() {
    this.UPDATE({ isShowing: true });
    this.usageStatisticsService.recordFeatureUsage('GameOverlay');
    this.overlayVisibilityChanged.next(EGameOverlayVisibility.Visible);
  }

  hideOverlay() {
    this.UPDATE({ isShowing: false });
    this.overlayVisibilityChanged.next(EGameOverlayVisibility.Hidden);
  }

  toggleOverlay() {}

  setPreviewMode(_previewMode: boolean) {}

  async destroy() {}

  @mutation()
  private UPDATE(patch: Partial<GameOverlayState>) {
    Object.assign(this.state, patch);
  }
}
