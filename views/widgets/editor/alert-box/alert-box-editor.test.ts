/*
 * Checks what happens to a condition's operand when the condition changes. Each case starts a
 * fresh editor over plain settings, sets the new condition and reads the operand back through the
 * editor.
 */
import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { expect, test } from 'vitest';
import { type Path, readAt, writeAt } from '../paths';
import { AlertBoxEditor } from './alert-box-editor';

setStore(new Store());

/**
 * Nothing needs to be selected first: the state starts at "general" with no chosen id, so the
 * editor falls back to the first variation, "v". `write` replaces `settings`, so later reads see
 * the change.
 */
function edit(condition: string, conditionData: string) {
  let settings: unknown = { general: { variations: [{ id: 'v', condition, conditionData }] } };
  const editor = new AlertBoxEditor({
    widgetData: { settings: {} },
    getMetadata: () => ({}),
    read: <Value>(...path: Path) => readAt(settings, path) as Value,
    write: (path, value) => {
      settings = writeAt(settings, path, value);
    },
  });
  return { editor, readOperand: () => editor.selectedVariation?.conditionData };
}

// An operand stays where both conditions take the same type of input, as with 500 bits, or where
// the new type has no starting value, as with the 5 kept for gifts.
test.each([
  ['MIN_BITS_USED', '500', 'RANDOM', '3'],
  ['MIN_BITS_USED', '500', 'EXACT_BITS_USED', '500'],
  ['RANDOM', '5', 'SUBSCRIPTION_GIFT', '5'],
  ['RANDOM', '3', 'LOYALTY_STORE_REDEMPTION_ITEM_TYPE', 'perk'],
  ['LOYALTY_STORE_REDEMPTION_ITEM_TYPE', 'perk', 'LOYALTY_STORE_REDEMPTION_ITEM_NAME', ''],
])('from %s with "%s" to %s the operand becomes "%s"', (before, operand, after, expected) => {
  const { editor, readOperand } = edit(before, operand);
  editor.setCondition(after);
  expect(readOperand()).toBe(expected);
});
