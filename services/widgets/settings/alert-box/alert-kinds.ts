/*
 * Ties the names that the widget API uses for a kind of alert to those of the editor's groups, and
 * supplies titles and first messages by group name. A flat key such as `follow_alert_duration` is
 * tried against the patterns of REGEX_TESTERS, which are built from the prefixes here; groups.ts
 * cuts off the part that matches and is left with `alert_duration`. prefixOf goes the other way
 * when the groups are written back. A new kind therefore needs its prefix in API_NAME_MAP before
 * it can be read or written as a group.
 */
import { $t } from 'services/i18n';

/** From the prefix of a kind's keys in the widget API to the name of its group. The order counts. */
export const API_NAME_MAP: Record<string, string> = {
  bit: 'bits',
  donation: 'donations',
  donordrivedonation: 'donordrive',
  pledge: 'patreon',
  eldonation: 'extraLife',
  justgivingdonation: 'justGiving',
  merch: 'merch',
  resub: 'resubs',
  gamewispsubscription: 'gamewisp',
  sub: 'subs',
  tiltifydonation: 'tiltify',
  treat: 'treat',
  follow: 'follows',
  superheart: 'superhearts',
  fanfunding: 'fanfunding',
  raid: 'raids',
  subscriber: 'subscribers',
  sponsor: 'sponsors',
  facebook_support_gifter: 'giftSupport',
  facebook_support: 'support',
  facebook_like: 'likes',
  facebook_stars: 'stars',
  facebook_share: 'shares',
  facebook_follow: 'fbfollows',
  loyalty_store_redemption: 'loyaltystore',
  trovo_follow: 'trovo_follow',
  trovo_sub: 'trovo_sub',
  trovo_raid: 'trovo_raid',
};

/**
 * Searches the map by value, which works as a reverse lookup because no two prefixes share a group
 * name: 'extraLife' gives 'eldonation'. A name that isn't in the map gives undefined, and
 * flattenAlertSettings takes that as the sign of a general key.
 */
export const prefixOf = (apiName: string) =>
  Object.keys(API_NAME_MAP).find(prefix => API_NAME_MAP[prefix] === apiName);

/**
 * A function and not a constant, so that $t runs at each call and not once when the module is
 * loaded. 'stickers' and 'effects' have a title here but no prefix in API_NAME_MAP, so prefixOf
 * finds nothing for them.
 */
export const alertNameMap = (): Record<string, string> => ({
  bits: $t('Bits'),
  donations: $t('Donations'),
  donordrive: $t('Charity Streaming Donations'),
  patreon: $t('Patreon Pledges'),
  extraLife: $t('Extra Life Donations'),
  justGiving: $t('JustGiving Donations'),
  merch: $t('Merch'),
  resubs: $t('Resubs'),
  gamewisp: $t('Gamewisp Subscriptions'),
  subs: $t('Subscriptions'),
  tiltify: $t('Tiltify Donations'),
  treat: $t('TreatStream'),
  follows: $t('Follows'),
  superhearts: $t('Super Hearts'),
  fanfunding: $t('Super Chat'),
  raids: $t('Raids'),
  subscribers: $t('Subscribers'),
  sponsors: $t('Members'),
  giftSupport: $t('Gifted Support'),
  support: $t('Support'),
  likes: $t('Likes'),
  stars: $t('Stars'),
  shares: $t('Shares'),
  fbfollows: $t('Follows'),
  loyaltystore: $t('Parlio Store'),
  trovo_follow: $t('Trovo Follow'),
  trovo_sub: $t('Trovo Subscription'),
  trovo_raid: $t('Trovo Raid'),
  stickers: $t('Stickers'),
  effects: $t('Effects/Rallies'),
});

/** The message that a new variation starts with. */
export const DEFAULT_ALERT_FORMATS: Record<string, string | undefined> = {
  bits: '{name} Cheered! x{amount}',
  donations: '{name} has just donated {amount}!',
  donordrive: '{name} has just donated {amount} via Charity Streaming!',
  patreon: '{name} has just pledged {amount} via Patreon!',
  extraLife: '{name} has just donated {amount} via Extra Life!',
  justGiving: '{name} has just donated {amount} via JustGiving!',
  merch: '{name} bought {product}!',
  resubs: '{name} just resubbed for {months} months!',
  gamewisp: '{name} just subscribed via Gamewisp!',
  subs: '{name} just subscribed!',
  tiltify: '{name} has just donated {amount} via Tiltify!',
  treat: '{name} bought you a {title} treat via Treatstream!',
  follows: '{name} is now following!',
  superhearts: '{name} gifted {style} worth {amount} coins!',
  fanfunding: '{name} has just donated {amount} through Super Chat!',
  raids: '{name} is raiding with a party of {count}!',
  subscribers: '{name} just subscribed!',
  sponsors: '{name} has sponsored you {months} months in a row!',
  support: '{name} has supported for {months} months!',
  likes: '{name} has liked!',
  stars: '{name} has given {amount} stars!',
  shares: '{name} has shared!',
  fbfollows: '{name} has followed!',
  loyaltystore: '{name} redeemed {product}',
};

/**
 * Kinds for which the general pattern below would miss a key or take one too many. For 'bit' it
 * would miss `show_bits_message`, and for 'facebook_stars' `facebook_show_stars_message`. For
 * 'facebook_support' it would also take `facebook_support_gifter_enabled`, which belongs to
 * 'giftSupport'; the lookahead refuses that. None of the patterns has the g flag, so a shared
 * tester keeps no position between calls.
 */
const unusualPatterns: Record<string, RegExp | undefined> = {
  bit: /^bits?_|show_bits?_/,
  facebook_stars: /^facebook_stars_|facebook_show_stars_/,
  facebook_support: /(?:^facebook_supports?_|show_facebook_support_)(?!gifter)/,
};

/** A key belongs to the kind whose pattern it matches; without the match it is the field's name. */
export const REGEX_TESTERS = Object.entries(API_NAME_MAP).map(([prefix, name]) => ({
  name,
  tester: unusualPatterns[prefix] ?? new RegExp(`^${prefix}s?_|show_${prefix}_`),
}));
