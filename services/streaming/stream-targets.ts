import { getServiceInstance, Inject } from 'services/core';
import { getPlatformService } from 'services/platforms';
import type {
  CustomDestinationRecord,
  DestinationTarget,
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

const describeRoutes = (routes: Routes) =>
  JSON.stringify(canvases.map(canvas => routes[canvas].destinations.map(findTarget)));

/** Sees to it that the engine never sends to what an earlier stream has left in its settings. */
export class StreamTargets {
  @Inject() private streamSettingsService!: StreamSettingsService;

  /** What the relay was set up for. */
  private relayed?: string;

  /** Else the user, or a partner's app, has chosen the engine's target. */
  get comeFromDestinations() {
    const settings = this.streamSettingsService;
    return settings.protectedModeEnabled && settings.isSafeToModifyStreamKey();
  }

  noteRelay(routes: Routes) {
    this.relayed = describeRoutes(routes);
  }

  forgetRelay() {
    this.relayed = undefined;
  }

  /** Points the engine at each destination that gets its canvas straight. */
  writeDirect(routes: Routes) {
    for (const canvas of canvases) {
      const { destinations, isRelayed } = routes[canvas];
      const [destination] = isRelayed ? [] : destinations;
      // A key that a platform has kept must not replace the target that the user has chosen.
      if (!destination || (destination.platform && !this.comeFromDestinations)) continue;
      const target = findTarget(destination);
      if (target) this.streamSettingsService.setSettings(target, canvas);
    }
  }

  /** Those that would reach a destination, and only such as are switched on. */
  findSendableCanvases(routes: Routes): CanvasDisplay[] {
    const isRelayReady = this.relayed === describeRoutes(routes);
    return canvases.filter(canvas => {
      const { destinations, isRelayed } = routes[canvas];
      return destinations.some(findTarget) && (!isRelayed || isRelayReady);
    });
  }
}
