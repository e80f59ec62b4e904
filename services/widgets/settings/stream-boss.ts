import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import { metadata, optionsOf, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, type KeyedField, keyed, slider, wholeNumber } from './fields';
import { BaseGoalService } from './goals';

/** Viewers wear down the boss's health, and the last blow makes the next boss. The boss is the goal. */
@InheritMutations()
export class StreamBossService extends BaseGoalService {
  protected readonly type = WidgetType.StreamBoss;

  override getMetadata(): WidgetFields {
    return {
      total_health: metadata.number({ title: $t('Starting Health'), required: true, min: 0 }),
      mode: metadata.list({
        title: $t('Mode'),
        options: [
          {
            label: $t('Fixed'),
            value: 'fixed',
            description: $t('The boss will spawn with the set amount of health everytime.'),
          },
          {
            label: $t('Incremental'),
            value: 'incremental',
            description: $t(
              'The boss will have additional health each time he is defeated. The amount is set below.',
            ),
          },
          {
            label: $t('Overkill'),
            value: 'overkill',
            description: $t(
              "The boss' health will change depending on how much damage is dealt on the killing blow. Excess damage multiplied by the multiplier will be the boss' new health. I.e. 150 damage with 100 health remaining and a set multiplier of 3 would result in the new boss having 150 health on spawn. \n Set your multiplier below.",
            ),
          },
        ],
      }),
      incr_amount: wholeNumber($t('Increment Amount')),
      overkill_multiplier: wholeNumber($t('Overkill Multiplier')),
      overkill_min: wholeNumber($t('Overkill Min Health')),
      donation_multiplier: wholeNumber($t('Damage Per Dollar Donation')),
      fade_time: slider($t('Fade Time (s)'), 0, 20, {
        description: $t('Set to 0 to always appear on screen'),
      }),
      boss_heal: metadata.bool({ title: $t('Damage From Boss Heals') }),
      skin: metadata.list({
        title: $t('Theme'),
        options: optionsOf({
          default: $t('Default'),
          future: $t('Future'),
          noimg: $t('No Image'),
          pill: $t('Slim'),
          'future-curve': $t('Curved'),
        }),
      }),
      kill_animation: metadata.animation({ title: $t('Kill Animation') }),
      bg_transparent: metadata.bool({ title: $t('Transparent Background') }),
      background_color: color($t('Background Color')),
      text_color: color($t('Text Color')),
      bar_text_color: color($t('Health Text Color')),
      bar_color: color($t('Health Bar Color')),
      bar_bg_color: color($t('Health Bar Background Color')),
      font: font(),
    };
  }

  /** What the events of the user's primary platform do to the boss. */
  multipliersByPlatform(): KeyedField[] | undefined {
    const follower = { follow_multiplier: $t('Damage Per Follower') };
    const subscriber = { sub_multiplier: $t('Damage Per Subscriber') };
    const titles: Partial<Record<PlatformName, Record<string, string>>> = {
      twitch: { bit_multiplier: $t('Damage Per Bit'), ...subscriber, ...follower },
      facebook: { ...follower, ...subscriber },
      youtube: {
        sub_multiplier: $t('Damage Per Membership'),
        superchat_multiplier: $t('Damage Per Superchat Dollar'),
        follow_multiplier: $t('youtubeDamagePerSubscriber'),
      },
      trovo: { ...subscriber, ...follower },
    };
    const { platformType } = this.userService;
    const ofPlatform = platformType && titles[platformType];
    return ofPlatform && keyed(ofPlatform, { isInteger: true });
  }
}
