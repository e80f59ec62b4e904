import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import type { SocketEvent } from 'services/websocket';
import { getDefined } from 'util/defined';
import { isRecord } from 'util/records';
import { warnOfFailure } from 'util/requests';
import { metadata, optionsOf, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, slider } from './fields';
import { type WidgetData, WidgetSettingsService } from './widget-settings';

/** For widgets whose data have a `goal` beside the settings: null while none is running. */
export abstract class BaseGoalService extends WidgetSettingsService {
  /** Begins a goal; a running one ends with that. */
  async saveGoal(goal: Record<string, unknown>) {
    await this.request({ url: this.goalUrl, method: 'POST', body: goal });
    await this.refreshGoal();
  }

  async resetGoal() {
    await this.request({ url: this.goalUrl, method: 'DELETE' });
    await this.refreshGoal();
  }

  /** The settings stay as they are. */
  async refreshGoal() {
    if (!this.state.rawData) return;
    const isCurrent = this.userService.watchAccount();
    const goal = await this.fetchGoal();
    const { rawData } = this.state;
    if (rawData && isCurrent()) this.publish({ ...rawData, goal });
  }

  protected override async fetchRawData(): Promise<WidgetData> {
    const [data, goal] = await Promise.all([super.fetchRawData(), this.fetchGoal()]);
    return { ...data, goal };
  }

  protected override onSocketEvent(event: SocketEvent) {
    super.onSocketEvent(event);
    const { goalCreateEvent, goalResetEvent } = this.getApiSettings();
    if (event.type !== goalCreateEvent && event.type !== goalResetEvent) return;
    this.refreshGoal().catch(failure => warnOfFailure('The goal is out of date', failure));
  }

  private get goalUrl() {
    return getDefined(this.getApiSettings().goalUrl);
  }

  private async fetchGoal() {
    const answer = await this.request({ url: this.goalUrl });
    return isRecord(answer) && isRecord(answer.goal) ? answer.goal : null;
  }
}

/** A bar that fills up to an amount. */
abstract class GenericGoalService extends BaseGoalService {
  /** By the keys of a new goal, then by those of the settings. */
  override getMetadata(): WidgetFields {
    return {
      title: metadata.text({ title: $t('Title'), required: true, max: 60 }),
      goal_amount: metadata.number({ title: $t('Goal Amount'), required: true, min: 1 }),
      manual_goal_amount: metadata.number({ title: $t('Starting Amount'), min: 0 }),
      ends_at: { type: 'day', title: $t('End After'), required: true },
      layout: metadata.list({
        title: $t('Layout'),
        options: optionsOf({ standard: $t('Standard'), condensed: $t('Condensed') }),
      }),
      background_color: color($t('Background Color')),
      bar_color: color($t('Bar Color')),
      bar_bg_color: color($t('Bar Background Color')),
      text_color: color($t('Text Color')),
      bar_text_color: color($t('Bar Text Color')),
      bar_thickness: slider($t('Bar Thickness'), 32, 128, { interval: 4 }),
      font: font($t('Font Family')),
    };
  }
}

@InheritMutations()
export class BitGoalService extends GenericGoalService {
  protected readonly type = WidgetType.BitGoal;
}

@InheritMutations()
export class CharityGoalService extends GenericGoalService {
  protected readonly type = WidgetType.CharityGoal;
}

@InheritMutations()
export class DonationGoalService extends GenericGoalService {
  protected readonly type = WidgetType.DonationGoal;
}

@InheritMutations()
export class FollowerGoalService extends GenericGoalService {
  protected readonly type = WidgetType.FollowerGoal;
}

@InheritMutations()
export class StarsGoalService extends GenericGoalService {
  protected readonly type = WidgetType.StarsGoal;
}

@InheritMutations()
export class SubscriberGoalService extends GenericGoalService {
  protected readonly type = WidgetType.SubscriberGoal;
}

@InheritMutations()
export class SuperchatGoalService extends GenericGoalService {
  protected readonly type = WidgetType.SuperchatGoal;
}

@InheritMutations()
export class SupporterGoalService extends GenericGoalService {
  protected readonly type = WidgetType.SupporterGoal;
}

@InheritMutations()
export class SubGoalService extends GenericGoalService {
  protected readonly type = WidgetType.SubGoal;

  override getMetadata(): WidgetFields {
    return {
      ...super.getMetadata(),
      include_resubs: metadata.bool({ title: $t('Include resubs?') }),
    };
  }
}
