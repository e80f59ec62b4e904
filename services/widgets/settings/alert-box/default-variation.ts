/*
 * Converts the default variation of a kind between the API's flat fields and the nested design
 * that the editor works on. The tables map a dotted place in the design to the name of a field,
 * and both directions run over them. Reading expects fields whose prefix groups.ts has already cut
 * off; writing puts the prefix back.
 */
import { getImageAddress } from 'services/widgets/default-image';
import { atMost, toWholeSeconds } from '../units';
import type { AlertDesign, AlertVariation } from './variation';

type Fields = Record<string, unknown>;

/** From the place in a design to the field of the kind's keys. Subscriptions keep these under "sub". */
const look = {
  customCss: 'custom_css',
  customHtml: 'custom_html',
  customHtmlEnabled: 'custom_html_enabled',
  customJs: 'custom_js',
  customJson: 'custom_json',
  duration: 'alert_duration',
  hideAnimation: 'hide_animation',
  showAnimation: 'show_animation',
  'image.href': 'image_href',
  layout: 'layout',
  'sound.href': 'sound_href',
  'sound.volume': 'sound_volume',
  'text.animation': 'text_animation',
  'text.color': 'font_color',
  'text.color2': 'font_color2',
  'text.font': 'font',
  'text.format': 'message_template',
  'text.size': 'font_size',
  'text.thickness': 'font_weight',
  textDelay: 'text_delay',
};

/** Subscriptions keep these under "resub". */
const viewersMessage = {
  'message.allowEmotes': 'message_allow_emotes',
  'message.font': 'message_font',
  'message.color': 'message_font_color',
  'message.size': 'message_font_size',
  'message.weight': 'message_font_weight',
  'tts.enabled': 'tts_enabled',
  'tts.language': 'tts_language',
  'tts.security': 'tts_security',
  'tts.volume': 'tts_volume',
};

/**
 * Reading uses this for subscriptions too, since groups.ts has merged their "sub" and "resub"
 * fields by then. Only their writing needs the two parts separately.
 */
const allFields = {
  ...look,
  ...viewersMessage,
  'text.resubFormat': 'resub_message_template',
  'text.tierUpgradeFormat': 'tier_upgrade_message_template',
  'message.minAmount': 'alert_message_min_amount',
  useCustomImage: 'use_custom_image',
  moderation: 'moderation',
  'tts.minAmount': 'tts_min_amount',
  'gif.enabled': 'gif_enabled',
  'gif.gfycatLibraryEnabled': 'gfycat_library_enabled',
  'gif.animation': 'gif_animation',
  'gif.libraryDefaults': 'gif_library_defaults',
  'gif.libraryEnabled': 'gif_library_enabled',
  'gif.minAmount': 'gifs_min_amount_to_share',
  'gif.duration': 'max_gif_duration',
  useSkillImage: 'skill_image',
  embersEnabled: 'embers_enabled',
  minEmbersTrigger: 'embers_min',
  sparksEnabled: 'sparks_enabled',
  minSparksTrigger: 'sparks_min',
};

/**
 * In seconds. It is both the upper limit and the value when no duration was sent.
 */
const longestAlert = 300;

export function readDefaultVariation(apiName: string, sent: Fields): AlertVariation {
  // The converted fields follow the spread so that they replace the raw ones. An alert_duration of
  // 450000 ms is cut to 300 s, 7999 becomes 7 and a missing one 300. message_min_amount wins
  // unless it is missing or 0, and a max_gif_duration of 0 becomes null.
  const fields: Fields = {
    ...sent,
    alert_duration: atMost(longestAlert, toWholeSeconds(sent.alert_duration)) ?? longestAlert,
    image_href: getImageAddress(sent.image_href),
    text_delay: toWholeSeconds(sent.text_delay),
    alert_message_min_amount: sent.message_min_amount || sent.alert_message_min_amount,
    max_gif_duration: sent.max_gif_duration ? toWholeSeconds(sent.max_gif_duration) : null,
  };
  const design: Fields = { type: '' };
  for (const [place, field] of Object.entries(allFields)) {
    const [outer, inner] = place.split('.');
    // 'text.font' has the outer name 'text' and the inner name 'font'. The copy keeps what earlier
    // places have put into the same object; without it 'text.size' would wipe out 'text.font'.
    // Spreading undefined is allowed, so the first place of an object needs no special case.
    design[outer] = inner
      ? { ...(design[outer] as Fields), [inner]: fields[field] }
      : fields[field];
  }
  // The id is derived and not random, so it stays the same from one read to the next.
  return {
    id: `default-${apiName}`,
    name: 'Default',
    condition: null,
    conditions: [],
    conditionData: null,
    settings: design as unknown as AlertDesign,
  };
}

/** Its times stay seconds, which is what a save takes. */
export function writeDefaultVariation(prefix: string, { settings }: AlertVariation): Fields {
  const design = settings as unknown as Record<string, Fields | undefined>;
  const write = (keyPrefix: string, fields: Record<string, string>) =>
    Object.fromEntries(
      Object.entries(fields).map(([place, field]) => {
        const [outer, inner] = place.split('.');
        // A design that lacks a whole part, such as `gif`, gives undefined here and doesn't throw.
        // With the prefix 'bits', 'text.size' is written as `bits_font_size`.
        return [`${keyPrefix}_${field}`, inner ? design[outer]?.[inner] : design[outer]];
      }),
    );
  // For subscriptions 'text.size' goes out as `sub_font_size`, but 'tts.volume' as
  // `resub_tts_volume`.
  return prefix === 'sub'
    ? { ...write('sub', look), ...write('resub', viewersMessage) }
    : write(prefix, allFields);
}
