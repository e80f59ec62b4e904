import type { RecentEventRecord } from 'services/recent-events';

const looks = ['donation', 'bits', 'sparks', 'embers'] as const;

/** Nothing for an event without an amount. */
export function describeAmount(event: RecentEventRecord) {
  const { type, amount, currency } = event;
  if (!amount) return undefined;
  const formatted = event.formattedAmount || event.formatted_amount;
  const skillCurrency = (type === 'sticker' || type === 'effect') && currency;
  const isSuperChat = type === 'superchat';
  const kind = skillCurrency || (isSuperChat || formatted ? 'donation' : type);
  return {
    text: formatted || (isSuperChat && event.displayString) || `${amount} ${skillCurrency || type}`,
    look: looks.find(look => look === kind),
  };
}
