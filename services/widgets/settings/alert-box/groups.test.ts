/*
 * Checks that the flat keys of the API turn into the right groups, and that writing groups gives
 * keys which the same patterns recognise. The real conversions and the real map of kinds are used,
 * so a kind added to the map is covered by the loop over it.
 */
import { expect, test } from 'vitest';
import { API_NAME_MAP, REGEX_TESTERS } from './alert-kinds';
import { flattenAlertSettings, groupAlertSettings } from './groups';

const design = (settings: object) => ({ variations: [{ settings }] });

test.each([
  [
    { moderation_delay: -1, alert_delay: 2500, interrupt_mode_delay: 25_000 },
    { moderation_delay: -1, alert_delay: 2, interrupt_mode_delay: 20 },
  ],
  [{ follow_alert_duration: 450_000 }, { follows: design({ duration: 300 }) }],
  [{ follow_alert_duration: 7999 }, { follows: design({ duration: 7, textDelay: undefined }) }],
  [{ raid_raider_minimum: 3 }, { raid_raider_minimum: 3, raids: design({ duration: 300 }) }],
  [
    { donation_show_animation: 'zoomIn', show_donation_message: true },
    { donations: { showMessage: true, ...design({ showAnimation: 'zoomIn' }) } },
  ],
  [
    { sub_font: 'A', resub_tts_volume: 5, show_resub_message: false },
    { subs: { showResubMessage: false, ...design({ text: { font: 'A' }, tts: { volume: 5 } }) } },
  ],
  [
    { bit_variations: [null, { settings: { duration: 1100 } }] },
    {
      bits: {
        variations: [
          { id: 'default-bits' },
          { id: expect.any(String), settings: { duration: 1.1 } },
        ],
      },
    },
  ],
])('%j is read as %j', (flat, grouped) => {
  // toMatchObject ignores further properties, so a case names just those it is about. Arrays must
  // still agree in length, which proves that the null in `bit_variations` is left out.
  expect(groupAlertSettings(flat)).toMatchObject(grouped);
});

test('every key that is written for a kind is read for that kind alone', () => {
  for (const [prefix, name] of Object.entries(API_NAME_MAP)) {
    const keys = Object.keys(
      flattenAlertSettings(groupAlertSettings({ [`${prefix}_enabled`]: true })),
    );
    // A key that two kinds claim becomes both names joined by a comma, and one that no kind claims
    // an empty text. Either makes the comparison below fail.
    const owners = keys
      .filter(key => key !== 'show_facebook_stars_message')
      .map(key =>
        REGEX_TESTERS.filter(({ tester }) => tester.test(key))
          .map(kind => kind.name)
          .join(),
      );
    // Subs and resubs share one group, which is written under both prefixes.
    expect(new Set(owners)).toEqual(
      new Set(/^(re)?subs$/.test(name) ? ['subs', 'resubs'] : [name]),
    );
  }
});

test('general keys go back as they came, but for those of redemptions', () => {
  const flat = { of_tomorrow: { a: 1 }, smfredemption_font: 'A' };
  expect(flattenAlertSettings(groupAlertSettings(flat))).toEqual({ of_tomorrow: { a: 1 } });
});
