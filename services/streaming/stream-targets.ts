import { getServiceInstance, Inject } from 'services/core';
import { getPlatformService } from 'services/platforms';
import type {
  CustomDestinationRecord,
  DestinationTarget,
  GoLiveSettingsRecord,
  StreamSettingsService,
} from 'services/settings/streaming';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { canvases, type Destination, type Routes } from './routes';

const toTarget = ({ url, streamKey = '' }: CustomDestinationRecord): DestinationTarget => ({
  streamType: 'rtmp_custom',
  server: url,
  key: streamKey,
});

/** Where a destination takes the next stream. Nothing for a platform that has not handed out a key. */
export function findTarget(destination: Destination): DestinationTarget | undefined {
  if (destination.custom) return toTarget(destination.custom);
  if (!destination.isSecondStream) return getPlatformService(destination.platform).streamTarget;
  const { goLiveSettings } =
    getServiceInstance<StreamSettingsService>('StreamSettingsService').state;
  const second = goLiveSettings?.customDestinations?.find(({ dualStream }) => dualStream);
  const hasSecond = getPlatformService(destination.platform).hasCapability('dualStream');
  return hasSecond && second ? toTarget(second) : undefined;
}

export type RelayTargets = Partial<Record<CanvasDisplay, DestinationTarget>>;

const describeRoutes = (routes: Routes) =>
  JSON.stringify(canvases.map(canvas => routes[canvas].destinations.map(findTarget)));

/**
 * The only one that tells the engine where to send, so that no stream reaches what an earlier one has left
 * in its settings. Platforms and relay just hand out their targets.
 */
export class StreamTargets {
  @Inject() private streamSettingsService!: StreamSettingsService;

  /** What the relay was set up for, and where it takes the canvases. */
  private relayed?: { routes: string; targets: RelayTargets };

  /** Else the user, or a partner's app, has chosen the engine's target. */
  get comeFromDestinations() {
    const { protectedModeEnabled, views } = this.streamSettingsService;
    return protectedModeEnabled && !views.hasOwnTarget;
  }

  /** As the next stream begins with them. To an own server only Twitch's title goes along. */
  remember(settings: GoLiveSettingsRecord) {
    const { platforms, commonEdits: _, ...others } = structuredClone(settings);
    const { hasOwnTarget } = this.streamSettingsService.views;
    this.streamSettingsService.setGoLiveSettings(hasOwnTarget ? others : { ...others, platforms });
  }

  noteRelay(routes: Routes, targets: RelayTargets) {
    this.relayed = { routes: describeRoutes(routes), targets };
  }

  /** Points the engine at the relay, or at the one destination that gets the canvas straight. */
  write(routes: Routes) {
    for (const canvas of canvases) {
      const target = this.chooseTarget(routes, canvas);
      if (target) this.streamSettingsService.setSettings(target, canvas);
    }
  }

  /** Those that would reach a destination, and only such as are switched on. */
  findSendableCanvases(routes: Routes): CanvasDisplay[] {
    if (!this.comeFromDestinations) {
      // What is wrong with the chosen server, the engine finds out.
      return canvases.filter(
        canvas => canvas === 'horizontal' || this.chooseTarget(routes, canvas),
      );
    }
    const isRelayReady = this.relayed?.routes === describeRoutes(routes);
    return canvases.filter(canvas => {
      const { destinations, isRelayed } = routes[canvas];
      return destinations.some(findTarget) && (!isRelayed || isRelayReady);
    });
  }

  private chooseTarget(routes: Routes, canvas: CanvasDisplay): DestinationTarget | undefined {
    const { destinations, isRelayed } = routes[canvas];
    const [destination] = destinations;
    // The one server that was chosen in their place gets the horizontal canvas, and no platform has a part.
    const isTaken = canvas === 'horizontal' || destination?.platform;
    if (isTaken && !this.comeFromDestinations) return undefined;
    if (isRelayed) return this.relayed?.targets[canvas];
    return destination && findTarget(destination);
  }
}
