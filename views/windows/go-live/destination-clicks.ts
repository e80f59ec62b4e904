import type { PlatformName } from 'services/platforms/platform-names';
import { injectState } from 'views/store';

interface Destinations {
  readonly state: { readonly enabledPlatforms: PlatformName[] };
  readonly enabledDestinations: number[];
  switchPlatforms(enabledPlatforms: PlatformName[]): void;
  switchCustomDestination(index: number, enabled: boolean): void;
}

/** In ms. Longer for somebody who types, since the fields go while the platforms are asked. */
const pause = { afterClick: 500, afterKey: 1500 };

/** Clicks on the cards. They show at once, and reach the settings together after a pause. */
export class DestinationClicks {
  private waiting = injectState({
    platforms: null as PlatformName[] | null,
    destinations: new Map<number, boolean>(),
  });

  private timer?: ReturnType<typeof setTimeout>;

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
    this.applyAfter(pause.afterClick);
  }

  toggleDestination(index: number, enabled: boolean) {
    this.waiting.setDestinations(new Map(this.waiting.destinations).set(index, enabled));
    this.applyAfter(pause.afterClick);
  }

  /** A text that the user has begun is finished first. */
  giveTimeToType() {
    const { platforms, destinations } = this.waiting;
    if (platforms || destinations.size > 0) this.applyAfter(pause.afterKey);
  }

  apply() {
    clearTimeout(this.timer);
    const { platforms, destinations } = this.waiting;
    for (const [index, enabled] of destinations) {
      this.settings.switchCustomDestination(index, enabled);
    }
    if (platforms) this.settings.switchPlatforms(platforms);
    this.waiting.update({ platforms: null, destinations: new Map() });
  }

  private applyAfter(milliseconds: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.apply(), milliseconds);
  }
}
