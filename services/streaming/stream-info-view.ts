import type { PlatformName } from 'services/platforms/platform-names';
import type {
  GoLiveSettingsRecord,
  PlatformGoLiveSettings,
} from 'services/settings/streaming/records';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { PlatformSettingsMap } from './common-fields';
import { PlatformsView } from './platforms-view';
import type { StreamingServiceState } from './records';
import {
  canvases,
  type Destination,
  type Routes,
  routeCanvases,
  withoutSecondStreams,
} from './routes';

/** With its port. The rest of an address can hold a key or a password. */
export const readHost = (url: string) => url.split('/')[2]?.replace(/^.*@|[?#].*$/g, '') ?? '';

/**
 * Every answer about the next or the current stream. To the outputs' states and the platforms it adds
 * where each canvas goes, and whether the relay is needed for that.
 */
export class StreamInfoView<State = StreamingServiceState> extends PlatformsView<State> {
  /** The same answers for other settings. */
  of(settings: GoLiveSettingsRecord): StreamInfoView {
    return Object.create(this, { settings: { value: settings } });
  }

  get routes(): Routes {
    return routeCanvases(this.settings, this);
  }

  get customDestinations() {
    return this.settings.customDestinations ?? [];
  }

  get enabledCustomDestinationHosts() {
    return this.enabledDestinations.map(({ url }) => readHost(url));
  }

  get hasDestinations() {
    return this.enabledPlatforms.length > 0 || this.customDestinations.length > 0;
  }

  get isMultiplatformMode() {
    return !this.isDualOutputMode && this.routes.horizontal.isRelayed;
  }

  /** Each platform has a title and a description of its own. */
  get isAdvancedMode() {
    return (this.isMultiplatformMode || this.isDualOutputMode) && this.settings.advancedMode;
  }

  /** Its title and description are not those that the others share. */
  protected hasOwnFields({ useCustomFields }: PlatformGoLiveSettings) {
    return useCustomFields && this.isAdvancedMode;
  }

  get commonFields() {
    const entries = Object.entries(this.platforms).map(([platform, entry]) => [
      platform,
      { ...entry, useCustomFields: this.hasOwnFields(entry) },
    ]);
    return this.getCommonFields(Object.fromEntries(entries));
  }

  /** As they go live: all that have none of their own with one title and description. */
  get outgoingPlatforms(): PlatformSettingsMap {
    const { platforms, commonFields } = this;
    return Object.fromEntries(
      Object.entries(platforms).map(([platform, entry]) => [
        platform,
        entry.enabled && !this.hasOwnFields(entry) ? { ...entry, ...commonFields } : entry,
      ]),
    );
  }

  getPlatformDisplayType(platform: PlatformName): CanvasDisplay {
    return this.platforms[platform]?.display === 'vertical' ? 'vertical' : 'horizontal';
  }

  get activeDisplayPlatforms(): Record<CanvasDisplay, PlatformName[]> {
    return this.listByCanvas(({ platform }) => platform ?? []);
  }

  get activeDisplayDestinations(): Record<CanvasDisplay, string[]> {
    return this.listByCanvas(({ custom }) => custom?.url ?? []);
  }

  get horizontalStream(): string[] {
    return [
      ...this.activeDisplayDestinations.horizontal,
      ...this.activeDisplayPlatforms.horizontal,
    ];
  }

  /** Holds the custom destinations of both canvases. */
  get verticalStream(): string[] {
    const addresses = withoutSecondStreams(this.enabledDestinations).map(({ url }) => url);
    return [...addresses, ...this.activeDisplayPlatforms.vertical];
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
    return Object.values(this.routes).some(({ isRelayed }) => isRelayed);
  }

  get displaysToRestream(): CanvasDisplay[] {
    if (!this.isDualOutputMode) return [];
    const { routes } = this;
    return canvases.filter(canvas => routes[canvas].isRelayed);
  }

  private get enabledDestinations() {
    return this.customDestinations.filter(({ enabled }) => enabled);
  }

  /** As dual output has it, also while that is off. */
  private listByCanvas<Entry>(read: (destination: Destination) => Entry | Entry[]) {
    const { settings, hasOwnTarget, linkedPlatforms } = this;
    const mode = { isDualOutputMode: true, hasOwnTarget, linkedPlatforms };
    const { horizontal, vertical } = routeCanvases(settings, mode);
    return {
      horizontal: horizontal.destinations.flatMap(read),
      vertical: vertical.destinations.flatMap(read),
    };
  }
}
