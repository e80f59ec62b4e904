/*
 * Supplies the choices for the condition of a variation and the input for the value that goes with
 * it. conditions() gives lists by group name, and AlertBoxService puts `base` in front of the list
 * of the kind at hand. The code chosen there is looked up in conditionData(), where an entry
 * replaces the number input that the service falls back on. Nothing but the spelling of the code
 * links the two, so a code renamed in one place must be renamed in the other. Both are functions,
 * so their texts are translated at each call.
 */
import { $t } from 'services/i18n';
import { metadata, optionsOf, type WidgetField } from '../../input-metadata';

/**
 * One choice in the list of conditions. getMetadata of AlertBoxService turns it into an option,
 * with the title as its label.
 */
export interface AlertCondition {
  /**
   * The code that a variation holds as its `condition`, such as 'RANDOM' in a new one. It is also
   * the key into conditionData().
   */
  value: string;
  /**
   * Translated text for display. Two codes may share a title, as MIN_DONATION_AMOUNT and
   * MIN_TILTIFY_DONATION_AMOUNT do, so it can't serve as a key.
   */
  title: string;
}

/**
 * Turns pairs of code and title into choices, in the order in which they are written: { RANDOM:
 * 'Randomly' } becomes [{ value: 'RANDOM', title: 'Randomly' }]. The order holds because no code
 * looks like an integer; JavaScript would put such keys first.
 */
const listOf = (titles: Record<string, string>): AlertCondition[] =>
  Object.entries(titles).map(([value, title]) => ({ value, title }));

/** When a variation takes the place of the default one: `base` for every kind, the others by API name. */
export const conditions = (): { base: AlertCondition[] } & Partial<
  Record<string, AlertCondition[]>
> => ({
  base: listOf({ RANDOM: $t('Randomly') }),
  donations: listOf({
    MIN_DONATION_AMOUNT: $t('Donation amount is at least <amount>'),
    EXACT_DONATION_AMOUNT: $t('Donation amount is exactly <amount>'),
    LARGEST_OF_STREAM: $t('Donation is the largest this stream'),
    RECURRING_DONATION: $t('Donation is recurring'),
  }),
  subs: listOf({
    MIN_MONTHS_SUBSCRIBED: $t('Months subscribed is at least <months>'),
    EXACT_MONTHS_SUBSCRIBED: $t('Months subscribed is exactly <months>'),
    SUBSCRIPTION_TIER: $t('Subscription tier is <tier>'),
    SUBSCRIPTION_PRIME: $t('Subscription is Twitch Prime'),
    SUBSCRIPTION_GIFT: $t('When subscription is a gift'),
    MIN_SUBMYSTERYGIFT: $t('User gifted at least <amount> subs at once'),
    SUBTEMBER: $t('When user commits to continue their gift subscription'),
    MIN_SUBSCRIPTION_STREAK: $t(
      'Streak shared with chat, and months subscribed in a streak is at least <months>',
    ),
    SUBSCRIPTION_PRIME_UPGRADE: $t('When a Prime Gaming sub is upgraded to a recurring <tier> sub'),
  }),
  bits: listOf({
    MIN_BITS_USED: $t('Bits used is at least <amount>'),
    EXACT_BITS_USED: $t('Bits used is exactly <amount>'),
  }),
  raids: listOf({
    MIN_RAIDERS_ACQUIRED: $t('Raid party size is at least <raiders>'),
  }),
  sponsors: listOf({
    MIN_MONTHS_SPONSORED: $t('Months as a member is at least <months>'),
  }),
  fanfunding: listOf({
    MIN_FANFUNDING_AMOUNT: $t('Super Chat amount is at least <amount>'),
    EXACT_FANFUNDING_AMOUNT: $t('Super Chat amount is exactly <amount>'),
  }),
  superhearts: listOf({
    MIN_SUPERHEART_COIN: $t('Super Hearts coins is at least <coin>'),
    EXACT_SUPERHEART_COIN: $t('Super Heart coins is exactly <coin>'),
  }),
  patreon: listOf({
    MIN_PLEDGE_AMOUNT: $t('Pledge amount is at least <amount>'),
    EXACT_PLEDGE_AMOUNT: $t('Pledge amount is exactly <amount>'),
  }),
  extraLife: listOf({
    MIN_EXTRALIFE_DONATION_AMOUNT: $t('Donation amount is at least <amount>'),
    EXACT_EXTRALIFE_DONATION_AMOUNT: $t('Donation amount is exactly <amount>'),
  }),
  tiltify: listOf({
    MIN_TILTIFY_DONATION_AMOUNT: $t('Donation amount is at least <amount>'),
    EXACT_TILTIFY_DONATION_AMOUNT: $t('Donation amount is exactly <amount>'),
  }),
  gamewisp: listOf({
    GAMEWISP_SUBSCRIPTION_TIER: $t('Subscription tier is <tier>'),
    MIN_GAMEWISP_MONTHS_SUBSCRIBED: $t('Months subscribed is at least <months>'),
    EXACT_GAMEWISP_MONTHS_SUBSCRIBED: $t('Months subscribed is exactly <months>'),
  }),
  donordrive: listOf({
    MIN_DONORDRIVE_DONATION_AMOUNT: $t('Donation amount is at least <amount>'),
    EXACT_DONORDRIVE_DONATION_AMOUNT: $t('Donation amount is exactly <amount>'),
  }),
  justGiving: listOf({
    MIN_JUSTGIVING_DONATION_AMOUNT: $t('Donation amount is at least <amount>'),
    EXACT_JUSTGIVING_DONATION_AMOUNT: $t('Donation amount is exactly <amount>'),
  }),
  merch: listOf({
    MERCH_PRODUCT: $t('Product'),
    MERCH_PREORDER: $t('Preorder'),
  }),
  loyaltystore: listOf({
    LOYALTY_STORE_REDEMPTION_ITEM_TYPE: $t('Item type is <type>'),
    LOYALTY_STORE_REDEMPTION_ITEM_NAME: $t('Item name is <name>'),
  }),
  support: listOf({
    SUPPORT_GIFT_REDEEMED: $t('Viewer redeemed a gifted Support'),
    MIN_MONTHS_SUPPORTED: $t('Months supported is at least <months>'),
    EXACT_MONTHS_SUPPORTED: $t('Months supported is exactly <months>'),
  }),
  giftSupport: listOf({
    MIN_SUPPORT_GIFTS: $t('Gifted at least <amount> Supports'),
    EXACT_SUPPORT_GIFTS: $t('Gifted exactly <amount> Supports'),
  }),
  stars: listOf({
    MIN_STARS_USED: $t('Stars used is at least <amount>'),
    EXACT_STARS_USED: $t('Stars used is exactly <amount>'),
  }),
});

/**
 * Conditions whose value is entered as a frequency and not as an amount; conditionData() makes a
 * field for each code. Standing in this list doesn't offer a condition to the user. For that it
 * must be in one of the lists of conditions().
 */
const byFrequency = [
  'RANDOM',
  'SUBSCRIPTION_GIFT',
  'SUBSCRIPTION_PRIME',
  'SUBTEMBER',
  'SUBSCRIPTION_PRIME_UPGRADE',
  'ANON_SUBSCRIPTION_GIFT',
  'SUB_EXTENDED',
  'SUPPORT_GIFT_REDEEMED',
];
/**
 * Conditions for which no input is described. They need an entry all the same: an empty object is
 * not nullish, so the `??` in conditionDataByCondition keeps it, while a code without an entry
 * gets the number input. MERCH_PREORDER thus gives {}, and MIN_BITS_USED the number field.
 */
const withoutOperand = [
  'LARGEST_OF_STREAM',
  'MERCH_PRODUCT',
  'MERCH_PREORDER',
  'RECURRING_DONATION',
];

/** The input for a condition's operand, where that is no plain amount. */
export const conditionData = (): Record<string, WidgetField | undefined> => ({
  ...Object.fromEntries(
    byFrequency.map(code => [code, metadata.frequency({ title: $t('Variation Frequency') })]),
  ),
  ...Object.fromEntries(withoutOperand.map(code => [code, {}])),
  LOYALTY_STORE_REDEMPTION_ITEM_TYPE: metadata.list({
    title: $t('Item Type'),
    options: optionsOf({ perk: $t('Perk'), sound: $t('Sound'), code: $t('Code') }),
  }),
  LOYALTY_STORE_REDEMPTION_ITEM_NAME: metadata.text({ title: $t('Item Name'), max: 50 }),
});
