import type { AlertKindConfig } from 'services/widgets';
import { toWholeSeconds } from 'services/widgets/settings/units';
import { openExternal } from 'shell/client/external';
import { getDefined } from 'util/defined';
import { isRecord, mergeDeep } from 'util/records';
import { Services } from 'views/services';
import { createBinding } from 'views/shared/inputs';
import type { CustomCode } from '../common/custom-code';
import { type Settings, useWidget, WidgetModule } from '../window/widget-module';
import { getGeneralMetadata, getVariationsMetadata, sanitizeValue } from './fields';

interface GeneralSettings {
  alert_delay: number;
  interrupt_mode: boolean;
  interrupt_mode_delay: number;
  moderation_delay: number;
}

/** The design of one kind of alert. Times are milliseconds. */
export interface VariationSettings extends Omit<CustomCode, 'custom_enabled'> {
  enabled: boolean;
  alert_duration: number;
  image_href: string;
  sound_href: string;
  sound_volume: number;
  message_template: string;
  layout: string;
  text_delay: number;
  font: string;
  font_size: number;
  font_weight: number;
  font_color: string;
  font_color2: string;
  show_animation: string;
  hide_animation: string;
  text_animation: string;
  custom_html_enabled: boolean;
  alert_message_min_amount?: number;
  use_custom_image?: boolean;
}

type Animations = Record<string, string>;

interface AlertBoxData {
  /** Flat: the keys of each kind begin with its prefix. */
  settings: Settings;
  show_animations?: Record<string, Animations>;
  hide_animations?: Record<string, Animations>;
  text_animations?: Animations;
}

const timeKey =
  /alert_delay|moderation_delay|text_delay|interrupt_mode_delay|alert_duration|max_gif_duration/;

const prefixOf = ({ apiKey, type }: AlertKindConfig) => `${apiKey ?? type}_`;

const toOptions = (groups: Animations[]) =>
  groups.flatMap(group => Object.entries(group).map(([value, label]) => ({ value, label })));

function toSavedValue(key: string, value: unknown): unknown {
  if (timeKey.test(key)) return toWholeSeconds(value);
  if (key.endsWith('font_weight') && typeof value === 'number') return String(value);
  // Sizes that no input shows still have the unit that they came with.
  if (key.endsWith('font_size') && /^[\d.]+$/.test(String(value))) return `${value}px`;
  return value;
}

/** Edits the default design of each kind of alert. Further variations stay as they came. */
export class AlertBoxModule extends WidgetModule<AlertBoxData> {
  readonly generalMetadata = getGeneralMetadata();
  readonly variationsMetadata = getVariationsMetadata(Object.keys(this.eventsConfig));

  readonly bindGeneral = createBinding(
    () => this.settings as unknown as GeneralSettings,
    patch => this.updateSettings(patch),
    name => this.generalMetadata[name],
  );

  /** Those of the linked platforms, in the order of the menu. */
  override get availableAlerts(): string[] {
    const others = this.kinds
      .filter(({ platforms }) => platforms?.some(name => this.platforms.includes(name)) ?? true)
      .map(({ type }) => type)
      .filter(type => type !== 'donation' && type !== 'facebook_support_gifter');
    return ['donation', ...others.sort()];
  }

  get alerts(): AlertKindConfig[] {
    return this.availableAlerts.map(type => this.getKind(type));
  }

  get enabledAlerts(): string[] {
    return this.kinds
      .filter(kind => this.settings[`${prefixOf(kind)}enabled`])
      .map(({ type }) => type);
  }

  get selectedAlert(): string | null {
    return this.eventsConfig[this.state.selectedTab]?.type ?? null;
  }

  get animationOptions() {
    const { show_animations, hide_animations, text_animations } = this.widgetData;
    return {
      show: toOptions(Object.values(show_animations ?? {})),
      hide: toOptions(Object.values(hide_animations ?? {})),
      text: toOptions([text_animations ?? {}]),
    };
  }

  get layout() {
    return this.platforms.length < 3 ? 'basic' : 'long-menu';
  }

  override get customCodeOwner() {
    return this.eventsConfig[this.state.selectedTab]?.name;
  }

  /** The kind's part of the flat settings, without the prefix. */
  getVariationSettings(type: string): VariationSettings {
    const prefix = prefixOf(this.getKind(type));
    const fields = Object.entries(this.settings)
      .filter(([key]) => key.startsWith(prefix))
      .map(([key, value]) => [key.slice(prefix.length), value]);
    return Object.fromEntries(fields);
  }

  createVariationBinding(type: string, hiddenFields: string[] = []) {
    const fields = this.variationsMetadata[type];
    // The slider reaches as far as an alert that the full editor has made longer.
    const key = `${prefixOf(this.getKind(type))}alert_duration`;
    const longest = [fields.alert_duration?.max, this.copy.prevSettings?.[key], this.settings[key]];
    const max = Math.max(...longest.map(time => Number(time) || 0));
    return createBinding(
      () => this.getVariationSettings(type),
      patch => this.updateVariationSettings(type, patch),
      name => ({
        ...fields[name],
        ...(name === 'alert_duration' && { max }),
        hidden: hiddenFields.includes(name),
      }),
    );
  }

  updateVariationSettings(type: string, variationPatch: Partial<VariationSettings>) {
    const prefix = prefixOf(this.getKind(type));
    const patch: Settings = Object.fromEntries(
      Object.entries(variationPatch).map(([field, value]) => [prefix + field, value]),
    );
    const { bit_variations: variations, bits_message_template: before } = this.settings;
    const format = patch.bits_message_template ?? before;
    if (format !== before && Array.isArray(variations)) {
      patch.bit_variations = variations.map(variation =>
        isRecord(variation) ? mergeDeep(variation, { settings: { text: { format } } }) : variation,
      );
    }
    return this.replaceSettings(patch);
  }

  setEnabled(type: string, enabled: boolean) {
    void this.updateVariationSettings(type, { enabled });
  }

  override getCustomCode(tab: string): CustomCode | null {
    if (!this.eventsConfig[tab]) return null;
    const { custom_html_enabled, custom_css, custom_js, custom_html, custom_json } =
      this.getVariationSettings(tab);
    return { custom_enabled: custom_html_enabled, custom_css, custom_js, custom_html, custom_json };
  }

  override updateCustomCode({ custom_enabled, ...code }: CustomCode, tab = this.state.selectedTab) {
    return this.updateVariationSettings(tab, {
      ...code,
      ...(custom_enabled !== undefined && { custom_html_enabled: custom_enabled }),
    });
  }

  openAlertInfo(type: string) {
    openExternal(getDefined(this.getKind(type).tooltipLink));
  }

  switchToLegacyAlertbox() {
    // The full editor loads anew: its service knows this window's saves only if the socket has echoed them.
    Services.AlertBoxService.actions.onWidgetThemeChange();
    Services.CustomizationService.actions.setSettings({ legacyAlertbox: true });
    Services.SourcesService.actions.showSourceProperties(this.state.sourceId);
  }

  protected override patchAfterFetch(data: AlertBoxData): AlertBoxData {
    const settings = { ...data.settings };
    const groups = this.kinds.map(
      kind => [prefixOf(kind), this.variationsMetadata[kind.type]] as const,
    );
    for (const [prefix, fields] of [['', this.generalMetadata] as const, ...groups]) {
      for (const [name, field] of Object.entries(fields)) {
        const key = prefix + name;
        if (key in settings) settings[key] = sanitizeValue(settings[key], name, field);
      }
    }
    return { ...data, settings };
  }

  protected override patchBeforeSend(settings: Settings): Settings {
    return Object.fromEntries(
      Object.entries(settings).map(([key, value]) => [key, toSavedValue(key, value)]),
    );
  }

  private get kinds(): AlertKindConfig[] {
    return Object.values(this.eventsConfig).filter(kind => kind !== undefined);
  }

  private get platforms(): string[] {
    return Object.keys(Services.UserService.views.platforms ?? {});
  }

  private getKind(type: string): AlertKindConfig {
    return getDefined(this.eventsConfig[type]);
  }
}

export const useAlertBox = () => useWidget<AlertBoxModule>();
