import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import { metadata, optionsOf, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { type KeyedField, keyed } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** The channel's latest events. */
@InheritMutations()
export class EventListService extends WidgetSettingsService {
  protected readonly type = WidgetType.EventList;

  override getMetadata(): WidgetFields {
    return {
      theme: metadata.list({
        options: optionsOf({
          standard: $t('Clean'),
          boxed: $t('Boxed'),
          twitch: $t('Twitch'),
          oldschool: $t('Old School'),
          chunky: $t('Chunky'),
        }),
      }),
      message_hide_delay: metadata.slider({ min: 0, max: 200 }),
    };
  }

  /** The switches for the events of the user's primary platform. */
  eventsByPlatform(): KeyedField[] | undefined {
    const follows = { show_follows: $t('Follows') };
    const raids = { show_raids: $t('Raids') };
    const subscriptions = {
      show_subscriptions: $t('Subscriptions'),
      show_resubs: $t('Show Resubs'),
    };
    const tiers = { show_sub_tiers: $t('Show Sub Tiers') };
    const switches: Partial<Record<PlatformName, KeyedField[]>> = {
      twitch: keyed({ ...follows, ...subscriptions, ...tiers, show_bits: $t('Bits'), ...raids }),
      facebook: keyed({
        ...follows,
        show_stars: $t('Stars'),
        show_supports: $t('Supporters'),
        show_likes: $t('Likes'),
        show_shares: $t('Shares'),
      }),
      youtube: keyed({
        show_subscribers: $t('Subscriptions'),
        show_sponsors: $t('Members'),
        show_fanfundings: $t('Super Chats'),
      }),
      trovo: keyed({
        ...follows,
        ...raids,
        ...subscriptions,
        show_sub_gifts: $t('Show Gift Subs'),
        ...tiers,
      }),
    };
    const { platformType } = this.userService;
    return platformType && switches[platformType];
  }

  minsByPlatform(): KeyedField[] | undefined {
    if (this.userService.platformType !== 'twitch') return undefined;
    const tooltip = $t(
      'The smallest amount of bits a cheer must have for an event to be shown. Setting this to 0 will make every cheer trigger an event.',
    );
    return keyed({ bits_minimum: $t('Min. Bits') }, { tooltip });
  }
}
