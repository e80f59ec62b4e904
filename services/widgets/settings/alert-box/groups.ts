/*
 * Turns the flat map of the widget API into groups for the editor and back. Reading sorts each key
 * by the patterns of the kinds, cuts off the prefix and hands the fields to readGroup, which puts
 * the default variation before the listed ones. Resubs have no group of their own in the editor:
 * they are merged into `subs` and written out from there. Times arrive in milliseconds. The listed
 * variations return to milliseconds on writing, while the default one and the general delays go
 * out in seconds.
 */
import { isRecord } from 'util/records';
import { v4 as uuid } from 'uuid';
import { atMost, convertKeys, toMilliseconds, toSeconds, toWholeSeconds } from '../units';
import type { WidgetSettings } from '../widget-settings';
import { prefixOf, REGEX_TESTERS } from './alert-kinds';
import { readDefaultVariation, writeDefaultVariation } from './default-variation';
import type { AlertGroupSettings, AlertVariation } from './variation';

/** They stay at the top, also those that belong to a kind. */
const minimums = [
  'bits_alert_min_amount',
  'donation_alert_min_amount',
  'fanfunding_alert_min_amount',
  'host_viewer_minimum',
  'raid_raider_minimum',
];

function readGeneral(key: string, value: unknown) {
  if (key === 'alert_delay' || key === 'moderation_delay') return toWholeSeconds(value);
  // The fraction is kept here, unlike for the other delays, as the editor's slider moves in half
  // seconds. 25000 ms becomes 25 and is held at 20.
  return key === 'interrupt_mode_delay' ? atMost(20, toSeconds(value)) : value;
}

function withDuration(variation: object, convert: (time: unknown) => unknown) {
  const { settings } = variation as WidgetSettings;
  // If `settings` is no record this is false, and spreading false adds nothing, so the variation
  // passes unchanged.
  const converted = isRecord(settings) && {
    settings: convertKeys(settings, ['duration'], convert),
  };
  return { ...variation, ...converted } as unknown as AlertVariation;
}

function readGroup(apiName: string, fields: WidgetSettings): AlertGroupSettings {
  const listed = Array.isArray(fields.variations) ? fields.variations.filter(isRecord) : [];
  return {
    enabled: fields.enabled as boolean,
    showMessage: fields.show_message as boolean,
    ...(apiName === 'subs' && { showResubMessage: fields.showResubMessage as boolean }),
    variations: [
      readDefaultVariation(apiName, fields),
      ...listed.map(variation =>
        withDuration({ ...variation, id: variation.id || uuid() }, toSeconds),
      ),
    ],
  };
}

/** The API has one flat map, whose keys begin with the kind of alert. The editor has a group for each kind. */
export function groupAlertSettings(flat: WidgetSettings): WidgetSettings {
  const settings: WidgetSettings = {};
  const groups: Record<string, WidgetSettings> = {};
  for (const [key, value] of Object.entries(flat)) {
    const kinds = REGEX_TESTERS.filter(({ tester }) => tester.test(key));
    // The match takes `show_` away with the prefix, so a switch gets it back:
    // `show_donation_message` becomes `show_message`. `donation_show_animation` loses just
    // `donation_` and needs no such repair.
    const isSwitch = key.includes('show') && !key.includes('show_animation');
    for (const { name, tester } of kinds) {
      groups[name] ??= {};
      groups[name][key.replace(tester, isSwitch ? 'show_' : '')] = value;
      settings[name] = groups[name];
    }
    if (kinds.length === 0 && !key.includes('smfredemption'))
      settings[key] = readGeneral(key, value);
  }
  // readGroup keeps just the fields it knows, so a minimum such as `raid_raider_minimum` would be
  // lost on the next save if it stood in its group alone.
  for (const key of minimums) if (key in flat) settings[key] = flat[key];

  const { resubs, ...shown } = groups;
  // Fields of resubs are laid over those of subs, which brings `sub_font` and `resub_tts_volume`
  // into one design.
  if (resubs) shown.subs = { showResubMessage: resubs.show_message, ...groups.subs, ...resubs };
  delete settings.resubs;
  for (const [name, fields] of Object.entries(shown)) settings[name] = readGroup(name, fields);
  return settings;
}

function writeGroup(prefix: string, { enabled, showMessage, variations }: AlertGroupSettings) {
  // The list must not be empty, since writeDefaultVariation reads the settings of the first.
  const [first, ...listed] = variations;
  // Bits have `bit_variations`, but `bits_enabled` and `show_bits_message`.
  const written = prefix === 'bit' ? 'bits' : prefix;
  return {
    [`${prefix}_variations`]: listed.map(variation => withDuration(variation, toMilliseconds)),
    [`${written}_enabled`]: enabled,
    [`show_${written}_message`]: showMessage,
    ...(prefix === 'facebook_stars' && { facebook_show_stars_message: showMessage }),
    ...writeDefaultVariation(written, first),
  };
}

export function flattenAlertSettings(settings: WidgetSettings): WidgetSettings {
  const flat: WidgetSettings = {};
  for (const [key, value] of Object.entries(settings)) {
    const prefix = prefixOf(key);
    if (!prefix) flat[key] = value;
    else if (prefix !== 'resub')
      Object.assign(flat, writeGroup(prefix, value as AlertGroupSettings));
  }
  // For this group writeGroup gives `show_sub_message` alone, so the switch for resubs is added at
  // the end.
  const subs = settings.subs as AlertGroupSettings | undefined;
  return subs ? { ...flat, show_resub_message: subs.showResubMessage } : flat;
}
