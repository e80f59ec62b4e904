import { $t } from 'services/i18n';
import type { RecentEventRecord } from './records';

/** Switches, and the number "filter_subscription_minimum_months". The service may know more keys. */
export type RecentEventsFilterConfig = Record<string, boolean | number | undefined>;

export type FilterGroup = Record<string, { value: boolean | number | undefined; name?: string }>;

const groups = {
  main: [
    'donation',
    'merch',
    'follow',
    'host',
    'bits',
    'raid',
    'subscriber',
    'sponsor',
    'superchat',
    'sticker',
    'effect',
    'facebook_support',
    'facebook_like',
    'facebook_share',
    'facebook_stars',
  ],
  sub: [
    'subscription',
    'subscription_tier_1',
    'subscription_tier_2',
    'subscription_tier_3',
    'primesub',
    'gifted_sub',
  ],
  resub: [
    'resub',
    'resub_tier_1',
    'resub_tier_2',
    'resub_tier_3',
    'resub_prime',
    'filter_subscription_3_months',
    'filter_subscription_6_months',
    'filter_subscription_9_months',
    'filter_subscription_12_months',
    'filter_subscription_minimum_enabled',
  ],
  minMonths: ['filter_subscription_minimum_months'],
};

export function filterName(key: string): string | undefined {
  const names: Record<string, string> = {
    donation: $t('Donations'),
    redemption: $t('Redemptions'),
    merch: $t('Merch'),
    follow: $t('Follows'),
    host: $t('Hosts'),
    subscription: $t('Subs'),
    subscription_tier_1: $t('Tier 1'),
    subscription_tier_2: $t('Tier 2'),
    subscription_tier_3: $t('Tier 3'),
    filter_subscription_3_months: $t('3 Months'),
    filter_subscription_6_months: $t('6 Months'),
    filter_subscription_9_months: $t('9 Months'),
    filter_subscription_12_months: $t('12 Months'),
    filter_subscription_minimum_enabled: $t('Min. Months'),
    primesub: $t('Prime'),
    resub: $t('Resubs'),
    resub_tier_1: $t('Tier 1'),
    resub_tier_2: $t('Tier 2'),
    resub_tier_3: $t('Tier 3'),
    resub_prime: $t('Prime'),
    gifted_sub: $t('Gifted'),
    bits: $t('Bits'),
    raid: $t('Raids'),
    subscriber: $t('Subscribers'),
    sponsor: $t('Members'),
    superchat: $t('Super Chats'),
    sticker: $t('Stickers'),
    effect: $t('Effects'),
    facebook_support: $t('Supports'),
    facebook_like: $t('Likes'),
    facebook_share: $t('Shares'),
    facebook_stars: $t('Stars'),
  };
  return Object.hasOwn(names, key) ? names[key] : undefined;
}

export function groupFilters(config: RecentEventsFilterConfig) {
  const entriesOf = (keys: string[]): FilterGroup =>
    Object.fromEntries(
      keys
        .filter(key => key in config)
        .map(key => [key, { value: config[key], name: filterName(key) }]),
    );
  return {
    main: entriesOf(groups.main),
    sub: entriesOf(groups.sub),
    resub: entriesOf(groups.resub),
    minMonths: entriesOf(groups.minMonths),
  };
}

/** By the types that the socket gives its events. */
export const filtersByType = (
  config: RecentEventsFilterConfig,
  platform?: string,
): RecentEventsFilterConfig => ({
  ...config,
  support: config.facebook_support,
  like: config.facebook_like,
  share: config.facebook_share,
  stars: config.facebook_stars,
  ...(platform === 'youtube' && {
    subscription: config.sponsor !== false && config.membership_level_1,
    follow: config.subscriber,
  }),
});

const planKeys = new Map([
  ['1000', { subscription: 'subscription_tier_1', resub: 'resub_tier_1' }],
  ['2000', { subscription: 'subscription_tier_2', resub: 'resub_tier_2' }],
  ['3000', { subscription: 'subscription_tier_3', resub: 'resub_tier_3' }],
  ['Prime', { subscription: 'primesub', resub: 'resub_prime' }],
]);

export function showsSubscription(
  kind: 'subscription' | 'resub',
  { sub_plan, gifter, months }: RecentEventRecord,
  config: RecentEventsFilterConfig,
  platform?: string,
): boolean {
  if (!config[kind]) return false;
  if (platform === 'trovo') return true;
  const planKey = planKeys.get(String(sub_plan))?.[kind];
  if ((planKey && !config[planKey]) || (gifter && !config.gifted_sub)) return false;
  const hasMinimum = kind === 'resub' && config.filter_subscription_minimum_enabled;
  return !(hasMinimum && Number(months) < Number(config.filter_subscription_minimum_months));
}
