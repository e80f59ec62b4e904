import type { PlatformName } from 'services/platforms/platform-names';
import { debounce } from 'util/time';
import { injectState } from 'views/store';

interface Destinations {
  readonly state: { readonly enabledPlatforms: PlatformName[] };
  readonly enabledDestinations: number[];
  switchPlatforms(enabledPlatforms: PlatformName[]): void;
  switchCustomDestination(index: number, enabled: boolean): void;
}

const pause = 500;

/** Clicks on the cards. They show at once, and reach the settings together after a pause. */
export class DestinationClicks {
  private waiting = injectState({
    platforms: null as PlatformName[] | null,
    destinations: new Map<number, boolean>(),
  });

  private emitSwitch = debounce(pause, () => this.apply());

  constructor(private settings: Destinations) {}

  get enabledPlatforms() {
    return this.waiting.platforms ?? this.settings.state.enabledPlatforms;
  }

  isDestinationEnabled(index: number) {
    return (
      this.waiting.destinations.get(index) ?? this.settings.enabledDestinations.includes(index)
    );
  }

  /** The last platform stays on. */
  togglePlatform(platform: PlatformName, enabled: boolean) {
    const others = this.enabledPlatforms.filter(other => other !== platform);
    this.waiting.setPlatforms(enabled || others.length === 0 ? [...others, platform] : others);
    this.emitSwitch();
  }

  toggleDestination(index: number, enabled: boolean) {
    this.waiting.setDestinations(new Map(this.waiting.destinations).set(index, enabled));
    this.emitSwitch();
  }

  apply() {
    const { platforms, destinations } = this.waiting;
    for (const [index, enabled] of destinations) {
      this.settings.switchCustomDestination(index, enabled);
    }
    if (platforms) this.settings.switchPlatforms(platforms);
    this.waiting.update({ platforms: null, destinations: new Map() });
  }
}
