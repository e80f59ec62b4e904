/*
 * Describes the design of an alert and its variations, and builds a new variation with its
 * starting values. A group holds the default variation, read from the flat fields of the kind, and
 * after it the variations that apply under a condition. The field names of the design are also the
 * dotted places in the tables of default-variation.ts. Those are plain strings and the result is
 * cast, so the type check won't notice a field that is renamed on one side only.
 */
import { getAddress } from 'services/hosts/addresses';
import { getDefaultImage } from 'services/widgets/default-image';
import { v4 as uuid } from 'uuid';
import { DEFAULT_ALERT_FORMATS, prefixOf } from './alert-kinds';

/** Times are seconds. */
export interface AlertDesign {
  customCss: string;
  customHtml: string;
  /**
   * toggleCustomCode of AlertBoxService sets this for the one variation whose id it is given.
   */
  customHtmlEnabled: boolean;
  customJs: string;
  customJson: unknown;
  /**
   * At most 300 when read for a default variation. A listed one may have a fraction, such as 1.1
   * from 1100 ms.
   */
  duration: number;
  showAnimation: string;
  hideAnimation: string;
  image: { href: string };
  layout: string;
  sound: { href: string; volume: number };
  text: {
    animation: string;
    color: string;
    color2: string;
    font: string;
    format: string;
    resubFormat: string | null;
    tierUpgradeFormat: string | null;
    size: number | string;
    thickness: number;
  };
  textDelay: number;
  /** The prefix of the kind; empty in the default variation. */
  type?: string;
  useCustomImage: boolean | null;
  moderation: string | null;

  // Only the default variation has the rest.
  useSkillImage?: boolean;
  embersEnabled?: boolean;
  minEmbersTrigger?: number;
  sparksEnabled?: boolean;
  minSparksTrigger?: number;
  gif?: {
    enabled: boolean;
    gfycatLibraryEnabled: boolean;
    animation: string;
    libraryDefaults: unknown;
    libraryEnabled: boolean;
    minAmount: number;
    /**
     * Null when none or 0 was sent.
     */
    duration: number | null;
  };
  /** What the viewer has written. */
  message?: {
    minAmount: number;
    allowEmotes: boolean;
    font: string;
    color: string;
    size: number | string;
    weight: number;
  };
  tts?: { enabled: boolean; minAmount: number; language: string; security: number; volume: number };
}

/** A whole design of one kind of alert, which applies under a condition. */
export interface AlertVariation {
  /**
   * For the default variation 'default-' and the group name; for others the id from the API, or a
   * UUID where there was none.
   */
  id: string;
  name: string;
  /**
   * Null in the default variation, which depends on no condition.
   */
  condition: string | null;
  conditions: unknown[];
  /**
   * The value that goes with the condition, held as text.
   */
  conditionData: string | null;
  /**
   * Set in a new variation; the default one is read without it.
   */
  deleteable?: boolean;
  settings: AlertDesign;
}

export interface AlertGroupSettings {
  enabled: boolean;
  showMessage: boolean;
  /** Only of "subs". */
  showResubMessage?: boolean;
  /** The default one first. */
  variations: AlertVariation[];
}

/**
 * Fills in every required field, so the result can be put into a group at once. 'merch' gets an
 * image of its own. A kind without an entry in DEFAULT_ALERT_FORMATS, such as 'giftSupport',
 * starts with an empty message. `type` takes the prefix and not the group name: 'follows' gives
 * 'follow'.
 */
export const newVariation = (apiName: string): AlertVariation => ({
  id: uuid(),
  name: 'New Variation',
  condition: 'RANDOM',
  conditions: [],
  conditionData: '3',
  deleteable: true,
  settings: {
    customCss: '',
    customHtml: '',
    customHtmlEnabled: false,
    customJs: '',
    customJson: '',
    duration: 8,
    showAnimation: 'fadeIn',
    hideAnimation: 'fadeOut',
    image: {
      href: apiName === 'merch' ? getAddress('cdn', '/merch/Mug_mockup.png') : getDefaultImage(),
    },
    layout: 'above',
    sound: { href: '', volume: 80 },
    text: {
      animation: 'tada',
      color: '#FFFFFF',
      color2: '#32C3A6',
      font: 'Open Sans',
      format: DEFAULT_ALERT_FORMATS[apiName] ?? '',
      resubFormat: null,
      tierUpgradeFormat: null,
      size: 32,
      thickness: 400,
    },
    textDelay: 0,
    type: prefixOf(apiName),
    useCustomImage: null,
    moderation: null,
  },
});
