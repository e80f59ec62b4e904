import type { RecentEventRecord } from 'services/recent-events';
import { expect, test } from 'vitest';
import { describeAmount } from './amount';

test.each([
  [{ type: 'pledge', amount: '5', formatted_amount: '$5.00' }, '$5.00', 'donation'],
  [{ type: 'bits', amount: 250 }, '250 bits', 'bits'],
  [{ type: 'superchat', amount: 2e6, displayString: '€2' }, '€2', 'donation'],
  [{ type: 'sticker', amount: 9, currency: 'embers' }, '9 embers', 'embers'],
  [{ type: 'effect', amount: 9, currency: 'empty' }, '9 empty', undefined],
  [{ type: 'donation', amount: 0, formatted_amount: '$0' }, undefined, undefined],
])('%j reads %s in the look %s', (event, text, look) => {
  const amount = describeAmount(event as RecentEventRecord);
  expect([amount?.text, amount?.look]).toEqual([text, look]);
});
