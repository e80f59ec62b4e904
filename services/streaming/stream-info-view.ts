import type { PlatformName } from 'services/platforms/platform-names';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { PlatformsView } from './platforms-view';
import type { StreamingServiceState } from './records';

/**
 * Every answer about the next or the current stream. To the outputs' states and the platforms it adds
 * where each canvas goes, and whether the relay is needed for that.
 */
export class StreamInfoView<State = StreamingServiceState> extends PlatformsView<State> {
  get customDestinations() {
    return this.settings.customDestinations ?? [];
  }

  get enabledCustomDestinationHosts() {
    return this.enabledDestinations.map(({ url }) => url.split('/')[2]);
  }

  get hasDestinations() {
    return this.enabledPlatforms.length > 0 || this.customDestinations.length > 0;
  }

  get isMultiplatformMode() {
    if (this.isDualOutputMode || !this.protectedModeEnabled) return false;
    return this.enabledPlatforms.length > 1 || this.enabledDestinations.length > 0;
  }

  /** Each platform has a title and a description of its own. */
  get isAdvancedMode() {
    return (this.isMultiplatformMode || this.isDualOutputMode) && this.settings.advancedMode;
  }

  getPlatformDisplayType(platform: PlatformName): CanvasDisplay {
    return this.platforms[platform]?.display === 'vertical' ? 'vertical' : 'horizontal';
  }

  get activeDisplayPlatforms(): Record<CanvasDisplay, PlatformName[]> {
    const { platforms, enabledPlatforms } = this;
    const displayOf = (platform: PlatformName) => platforms[platform]?.display ?? 'horizontal';
    return {
      horizontal: enabledPlatforms.filter(platform => displayOf(platform) !== 'vertical'),
      vertical: enabledPlatforms.filter(platform => displayOf(platform) !== 'horizontal'),
    };
  }

  get activeDisplayDestinations(): Record<CanvasDisplay, string[]> {
    const addressesOn = (canvas: CanvasDisplay) =>
      this.ownDestinations
        .filter(({ display = 'horizontal' }) => display === canvas)
        .map(({ url }) => url);
    return { horizontal: addressesOn('horizontal'), vertical: addressesOn('vertical') };
  }

  get horizontalStream(): string[] {
    return [
      ...this.activeDisplayDestinations.horizontal,
      ...this.activeDisplayPlatforms.horizontal,
    ];
  }

  /** Holds the custom destinations of both canvases. */
  get verticalStream(): string[] {
    return [...this.ownDestinations.map(({ url }) => url), ...this.activeDisplayPlatforms.vertical];
  }

  get hasDualStream() {
    const { platforms, enabledPlatforms } = this;
    const onBoth = enabledPlatforms.filter(platform => platforms[platform]?.display === 'both');
    return this.supports('dualStream', onBoth);
  }

  /** Whether both canvases have somewhere to go. */
  getCanStreamDualOutput(settings: GoLiveSettingsRecord = this.settings) {
    const enabled = this.getEnabledPlatforms(settings.platforms);
    if (enabled.some(platform => settings.platforms[platform]?.display === 'both')) return true;
    const destinations = settings.customDestinations?.filter(({ enabled }) => enabled) ?? [];
    const displays = [
      ...enabled.map(platform => this.getPlatformDisplayType(platform)),
      ...destinations.map(({ display }) => display),
    ];
    return displays.includes('horizontal') && displays.includes('vertical');
  }

  get shouldSetupRestream() {
    return this.isMultiplatformMode || this.displaysToRestream.length > 0;
  }

  get displaysToRestream(): CanvasDisplay[] {
    if (!this.isDualOutputMode) return [];
    const targets = { horizontal: this.horizontalStream, vertical: this.verticalStream };
    return (['horizontal', 'vertical'] as const).filter(display => targets[display].length > 1);
  }

  private get enabledDestinations() {
    return this.customDestinations.filter(({ enabled }) => enabled);
  }

  /** Without the one that YouTube adds for its second canvas. */
  private get ownDestinations() {
    return this.enabledDestinations.filter(({ dualStream }) => !dualStream);
  }
}
