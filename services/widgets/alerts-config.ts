import { getAddress, getHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import { addressOn } from './widgets-data';

export interface AlertKindConfig {
  type: string;
  name: string;
  /** The prefix of its keys in the settings, where that isn't the type. */
  apiKey?: string;
  /** Without them it exists on every platform. */
  platforms?: PlatformName[];
  tooltip?: string;
  tooltipLink?: string;
}

/** Every kind of alert that the alert box knows. Those without a value have no settings in the studio. */
export const getAlertsConfig = (
  host = getHost('quillmarch'),
): Record<string, AlertKindConfig | undefined> => ({
  donation: {
    type: 'donation',
    name: $t('Donation'),
    tooltip: $t('Plays an alert when a viewer sends a tip/donation'),
  },
  follow: {
    type: 'follow',
    name: $t('Follow'),
    apiKey: 'follow',
    platforms: ['twitch'],
    tooltip: $t('Plays an alert for new Twitch followers'),
  },
  facebook_follow: {
    type: 'facebook_follow',
    name: $t('Facebook Follow'),
    apiKey: 'facebook_follow',
    platforms: ['facebook'],
    tooltip: $t('Plays an alert for new Facebook followers'),
  },
  trovo_follow: {
    type: 'trovo_follow',
    name: $t('Trovo Follow'),
    apiKey: 'trovo_follow',
    platforms: ['trovo'],
    tooltip: $t('Plays an alert for new Trovo followers'),
  },
  sub: {
    type: 'sub',
    name: $t('Subscription'),
    apiKey: 'sub',
    platforms: ['twitch'],
    tooltip: $t('Plays an alert for new Twitch subscriptions'),
    tooltipLink: getAddress('twitchHelp', '/s/article/how-to-subscribe'),
  },
  trovo_sub: {
    type: 'trovo_sub',
    name: $t('Trovo Subscription'),
    apiKey: 'trovo_sub',
    platforms: ['trovo'],
    tooltip: $t('Plays an alert for new Trovo subscriptions'),
  },
  bits: {
    type: 'bits',
    name: $t('Cheer (Bits)'),
    apiKey: 'bits',
    platforms: ['twitch'],
    tooltip: $t('Plays an alert when a viewer sends a Cheer'),
    tooltipLink: getAddress('twitchHelp', '/s/article/guide-to-cheering-with-bits'),
  },
  raid: {
    type: 'raid',
    name: $t('Raid'),
    apiKey: 'raid',
    platforms: ['twitch'],
    tooltip: $t('Plays an alert when another streamer raids your channel'),
    tooltipLink: getAddress('twitchHelp', '/s/article/how-to-use-raids'),
  },
  trovo_raid: {
    type: 'trovo_raid',
    name: $t('Trovo Raid'),
    apiKey: 'trovo_raid',
    platforms: ['trovo'],
    tooltip: $t('Plays an alert when another streamer raids your channel'),
  },
  sponsor: {
    type: 'sponsor',
    name: $t('YouTube Membership'),
    apiKey: 'sponsor',
    platforms: ['youtube'],
    tooltip: $t('Plays an alert for new YouTube Memberships'),
    tooltipLink: getAddress('youtubeAcademy', '/page/course/channel-memberships'),
  },
  fanfunding: {
    type: 'fanfunding',
    name: $t('YouTube Super Chat'),
    apiKey: 'fanfunding',
    platforms: ['youtube'],
    tooltip: $t('Plays an alert when a viewer sends a Super Chat'),
    tooltipLink: getAddress(
      'youtubeAcademy',
      '/page/lesson/superchat-and-superstickers_what-is-superchat_video',
    ),
  },
  facebook_support: {
    type: 'facebook_support',
    name: $t('Facebook Support'),
    apiKey: 'facebook_support',
    platforms: ['facebook'],
    tooltip: $t('Plays an alert for new Facebook Supporters'),
    tooltipLink: getAddress('facebookWeb', '/business/help/316098022481499'),
  },
  facebook_support_gifter: {
    type: 'facebook_support_gifter',
    name: $t('Facebook Gifted Support'),
    apiKey: 'facebook_support_gifter',
  },
  facebook_stars: {
    type: 'facebook_stars',
    name: $t('Facebook Stars'),
    apiKey: 'facebook_stars',
    platforms: ['facebook'],
    tooltip: $t('Plays an alert when a viewer sends Stars'),
    tooltipLink: getAddress('facebookWeb', '/business/help/903272529876480'),
  },
  facebook_like: {
    type: 'facebook_like',
    name: $t('Facebook Like'),
    apiKey: 'facebook_like',
    platforms: ['facebook'],
    tooltip: $t('Plays an alert when a viewer likes your stream'),
  },
  facebook_share: {
    type: 'facebook_share',
    name: $t('Facebook Share'),
    apiKey: 'facebook_share',
    platforms: ['facebook'],
    tooltip: $t('Plays an alert when a viewer shares your stream'),
  },
  merch: {
    type: 'merch',
    name: $t('Merch'),
    tooltip: $t('Plays an alert when a viewer buys your merch'),
    tooltipLink: addressOn(host, '/dashboard#/merchadmin'),
  },
  subscriber: {
    type: 'subscriber',
    name: $t('YouTube Subscribers'),
    apiKey: 'subscriber',
    platforms: ['youtube'],
    tooltip: $t('Plays an alert when a viewer subscribes to your YouTube channel'),
  },
  donordrive_donation: undefined,
  eldonation: undefined,
  justgiving_donation: undefined,
  loyalty_store_redemption: undefined,
  membershipGift: undefined,
  pledge: undefined,
  resub: undefined,
  quillmarchcharitydonation: undefined,
  tiltify_donation: undefined,
  treat: undefined,
  twitchcharitydonation: undefined,
});
