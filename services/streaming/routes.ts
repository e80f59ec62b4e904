import type { PlatformName } from 'services/platforms/platform-names';
import type {
  CustomDestinationRecord,
  GoLiveSettingsRecord,
} from 'services/settings/streaming/records';
import type { CanvasDisplay } from 'services/video/canvas-display';

export type Destination =
  | {
      platform: PlatformName;
      /** The vertical stream of a platform that gets both canvases. */
      isSecondStream?: true;
      custom?: undefined;
    }
  | { custom: CustomDestinationRecord; platform?: undefined };

export interface Route {
  /** The platforms first. */
  destinations: Destination[];
  /** Else the engine sends straight to the one destination. */
  isRelayed: boolean;
}

export type Routes = Record<CanvasDisplay, Route>;

interface RoutingMode {
  isDualOutputMode: boolean;
  /** One server gets the stream, which neither the destinations nor the relay have a part in. */
  hasOwnTarget: boolean;
  /** Others can stand in the settings, and get nothing. */
  linkedPlatforms: PlatformName[];
}

export const canvases = ['horizontal', 'vertical'] as const;

/** The user's own: a platform adds one for its second stream, for as long as that runs. */
export const withoutSecondStreams = (destinations: CustomDestinationRecord[] = []) =>
  destinations.filter(({ dualStream }) => !dualStream);

/** Who gets which canvas, and by which road. */
export function routeCanvases(settings: GoLiveSettingsRecord, mode: RoutingMode): Routes {
  const platforms = (Object.keys(settings.platforms) as PlatformName[]).filter(
    platform => mode.linkedPlatforms.includes(platform) && settings.platforms[platform]?.enabled,
  );
  const customs = withoutSecondStreams(settings.customDestinations).filter(
    ({ enabled }) => enabled,
  );
  const lists: Record<CanvasDisplay, Destination[]> = { horizontal: [], vertical: [] };
  const listOf = (display?: string) =>
    mode.isDualOutputMode && display === 'vertical' ? lists.vertical : lists.horizontal;

  for (const platform of platforms) {
    const { display } = settings.platforms[platform]!;
    listOf(display).push({ platform });
    if (mode.isDualOutputMode && display === 'both') {
      lists.vertical.push({ platform, isSecondStream: true });
    }
  }
  const verticalPlatforms = lists.vertical.length;
  for (const custom of customs) listOf(custom.display).push({ custom });

  const isHorizontalRelayed = mode.isDualOutputMode
    ? lists.horizontal.length > 1
    : platforms.length > 1 || customs.length > 0;
  // The custom destinations of both canvases count here, so a lone vertical one can take the relay.
  const isVerticalRelayed = mode.isDualOutputMode && verticalPlatforms + customs.length > 1;
  return {
    horizontal: {
      destinations: lists.horizontal,
      isRelayed: isHorizontalRelayed && !mode.hasOwnTarget,
    },
    vertical: {
      destinations: lists.vertical,
      isRelayed: isVerticalRelayed && !mode.hasOwnTarget,
    },
  };
}
