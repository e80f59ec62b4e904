import type { Settings } from 'obs-api';
import type { Subscription } from 'rxjs';
import { Inject } from 'services/core';
import type { TallylinesService } from 'services/tallylines';
import { unescapeNewline } from 'services/tallylines/records';
import { byOS, OS } from 'services/utils/operating-system';
import type { PropertiesManagerSettings } from '../records';
import { DefaultManager } from './default-manager';

const defaultStatistic = 'all_time_top_donator';

/** For a text that follows the statistic `statname`. */
export class TallylinesManager extends DefaultManager {
  @Inject() private tallylinesService!: TallylinesService;

  override readonly denylist =
    byOS({
      [OS.Windows]: ['read_from_file', 'text'],
      [OS.Mac]: ['from_file', 'text', 'text_file', 'log_mode', 'log_lines'],
    }) ?? [];
  override readonly customUIComponent = 'TallylineProperties';

  /** The statistic's text that was written last. */
  oldOutput: string | null = null;
  private subscription?: Subscription;

  override init() {
    super.init();
    this.applySettings({});
    this.subscription = this.tallylinesService.output.subscribe(() => this.followStatistic());
  }

  override destroy() {
    super.destroy();
    this.subscription?.unsubscribe();
  }

  override applySettings(patch: PropertiesManagerSettings) {
    const settings = { ...this.settings, ...patch };
    settings.statname ||= defaultStatistic;
    super.applySettings(settings);
    this.followStatistic();
  }

  /** An undone edit brings back the text of its time, too. */
  override handleSettingsChange(settings: Settings) {
    super.handleSettingsChange(settings);
    if (!('text' in settings)) return;
    this.oldOutput = null;
    this.followStatistic();
  }

  normalizeText(text: string | undefined) {
    return text && unescapeNewline(text);
  }

  /** Past the history of edits: nobody has made this one. */
  private followStatistic() {
    const output = this.tallylinesService.output.value;
    const statname = this.tallylinesService.findStatistic(String(this.settings.statname));
    const text = Object.hasOwn(output, statname) ? output[statname] : '';
    if (text === this.oldOutput) return;
    this.oldOutput = text;
    this.obsSource.update({ text: this.normalizeText(text), read_from_file: false });
  }
}
