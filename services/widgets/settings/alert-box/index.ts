/*
 * Serves the editor of the alert box: it converts the settings after a fetch and before they are
 * sent, lists the conditions of a kind and describes the inputs. Between patchAfterFetch and
 * patchBeforeSend the settings are groups with variations and not flat keys, and toggleCustomCode
 * relies on that. A group is found by its name in API_NAME_MAP. Kinds, conditions and variation
 * types are exported again, so that users of the service can import them from here.
 */
import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import {
  metadata,
  type WidgetField,
  type WidgetFields,
  type WidgetOption,
} from '../../input-metadata';
import { WidgetType } from '../../widgets-data';
import { color, font, fontSize, fontWeight, number, slider, toggle } from '../fields';
import {
  type CustomCode,
  type WidgetData,
  type WidgetSettings,
  WidgetSettingsService,
} from '../widget-settings';
import { API_NAME_MAP } from './alert-kinds';
import { type AlertCondition, conditionData, conditions } from './conditions';
import { flattenAlertSettings, groupAlertSettings } from './groups';
import { type AlertGroupSettings, newVariation } from './variation';

export * from './alert-kinds';
export * from './conditions';
export * from './variation';

/** For the full editor: its settings hold a group of variations for each kind of alert. */
@InheritMutations()
export class AlertBoxService extends WidgetSettingsService {
  protected readonly type = WidgetType.AlertBox;

  /**
   * Group names in the order of API_NAME_MAP. 'resubs' is among them though its settings live in
   * `subs`, so a caller must expect a name without a group, as toggleCustomCode does.
   */
  apiNames(): string[] {
    return Object.values(API_NAME_MAP);
  }

  /**
   * The general conditions come first, then those of the kind. 'raids' gives RANDOM and
   * MIN_RAIDERS_ACQUIRED; a kind without a list of its own, such as 'follows', gives RANDOM alone.
   */
  conditionsByType(apiName: string): AlertCondition[] {
    const { base, ...byKind } = conditions();
    return [...base, ...(byKind[apiName] ?? [])];
  }

  /**
   * A missing condition, or one without an entry such as MIN_BITS_USED, gets the number input. An
   * entry of {} counts as found and is returned as it is.
   */
  conditionDataByCondition(condition?: string | null): WidgetField {
    return conditionData()[condition ?? ''] ?? number($t('Variation Amount'));
  }

  /**
   * Inside the method the name means the imported function, so this is no recursion. The variation
   * is only built; adding it to a group and saving it are left to the caller.
   */
  newVariation(apiName: string) {
    return newVariation(apiName);
  }

  /** Each variation has its own code. */
  override toggleCustomCode(
    enabled: boolean,
    settings: WidgetSettings,
    variation?: { id: string },
  ) {
    // The change is made on a deep copy, so the caller's settings stay as they are, also when the
    // save fails.
    const changed = structuredClone(settings);
    for (const apiName of this.apiNames()) {
      const group = changed[apiName] as AlertGroupSettings | undefined;
      for (const { id, settings: design } of group?.variations ?? []) {
        // The kind isn't passed in, so the id has to tell variations of different kinds apart;
        // 'default-bits' does so by its name. Without a variation no id matches, and the settings
        // are saved as they came.
        if (id === variation?.id) design.customHtmlEnabled = enabled;
      }
    }
    return this.saveSettings(changed);
  }

  /**
   * `apiName` decides which conditions are listed, and `condition` the input under `variations`;
   * the languages are passed through as options. Without a kind just the general conditions are
   * offered.
   */
  override getMetadata(
    apiName = '',
    languages: { label: string; options: WidgetOption[] }[] = [],
    condition?: string | null,
  ): WidgetFields {
    // Limits of times are seconds and have to agree with the reading: the 300 of `duration` is
    // also the cap in default-variation.ts, and the 20 of `interruptDelay` the one in groups.ts.
    // If only the slider were raised, the user could choose a value that the next read cuts.
    return {
      moderationDelay: slider($t('Alert Moderation delay'), 0, 600),
      alertDelay: slider($t('Global Alert Delay'), 0, 30),
      interruptMode: metadata.toggle({
        title: $t('Alert Parries'),
        tooltip: $t('New alerts will interrupt the on screen alert'),
      }),
      interruptDelay: slider($t('Parry Alert Delay'), 0, 20, { interval: 0.5 }),
      textThickness: fontWeight(),
      soundVolume: slider($t('Volume'), 0, 100),
      messageWeight: fontWeight(),
      ttsVolume: slider($t('Volume'), 0, 100),
      duration: slider($t('Alert Duration'), 2, 300),
      textDelay: slider($t('Text Delay'), 0, 60),
      ttsSecurity: metadata.spamSecurity({
        title: $t('Spam Security'),
        data: [$t('Off'), $t('Low'), $t('Medium'), $t('High')],
        indexModifier: 1,
        tooltip: $t(
          'This setting helps control text to speech spam, such as "wwwwwwwwwww." By default this is turned off, but most users will want to set this to Low or Medium. The higher the security, the less spam, but also a higher chance of a legitimate message being flagged as spam and not being read.',
        ),
      }),
      ttsLanguage: metadata.sectionedMultiselect({ title: $t('Language'), options: languages }),
      conditions: metadata.list({
        title: $t('Variation Condition'),
        options: this.conditionsByType(apiName).map(({ title, value }) => ({
          label: title,
          value,
        })),
      }),
      fontSize: fontSize(),
      fontFamily: font(),
      minAmount: number($t('Min. Amount to Show')),
      conditionData: number($t('Variation Amount')),
      minTriggerAmount: number($t('Min. Amount to Trigger Alert')),
      minRecentEvents: number($t('Min. Amount to Show in Recent Events')),
      sparksEnabled: toggle($t('Sparks Enabled')),
      minSparksTrigger: number($t('Min. Sparks for Alert')),
      embersEnabled: toggle($t('Embers Enabled')),
      minEmbersTrigger: number($t('Min. Embers for Alert')),
      ttsMinAmount: number($t('Min. Amount to Read')),
      showAnimation: metadata.animation({ title: $t('Show Animation'), filter: 'in' }),
      hideAnimation: metadata.animation({ title: $t('Hide Animation'), filter: 'out' }),
      textAnimation: metadata.animation({ title: $t('Text Animation'), filter: 'text' }),
      bgColor: color($t('Background Color')),
      primaryColor: color($t('Text Color Primary')),
      secondaryColor: color($t('Text Color Secondary')),
      textColor: color($t('Text Color')),
      showMessage: toggle($t('Show Message?')),
      messageEmojis: toggle($t('Allow Twitch Emojis?')),
      ttsEnabled: toggle($t('Enable TTS?')),
      unlimitedAlertMod: toggle($t('Unlimited Alert Moderation Delay')),
      skillImage: toggle($t('Use Skill Image')),
      imageFile: metadata.mediaGallery({ title: $t('Image/Video File') }),
      soundFile: metadata.sound({ title: $t('Sound File') }),
      template: metadata.textArea({ title: $t('Message Template') }),
      variations: this.conditionDataByCondition(condition),
    };
  }

  /**
   * Grouping has to happen here, before the other methods see the settings. What came as `custom`
   * is handed on as `custom_defaults` too, while `custom` itself stays in the data.
   */
  override patchAfterFetch(data: WidgetData): WidgetData {
    return {
      ...data,
      settings: groupAlertSettings(data.settings),
      custom_defaults: data.custom as CustomCode | undefined,
    };
  }

  /**
   * Undoes the grouping, though not key by key: those with `smfredemption` were dropped on reading
   * and don't return.
   */
  override patchBeforeSend(settings: WidgetSettings) {
    return flattenAlertSettings(settings);
  }
}
