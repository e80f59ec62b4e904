import { byOS, OS } from 'services/utils/operating-system';
import { DefaultManager } from './default-manager';

/** For a text that shows the statistic `statname`. There are no statistics yet: the text stays as it is. */
export class TallylinesManager extends DefaultManager {
  override readonly denylist =
    byOS({
      [OS.Windows]: ['read_from_file', 'text'],
      [OS.Mac]: ['from_file', 'text', 'text_file', 'log_mode', 'log_lines'],
    }) ?? [];
  override readonly customUIComponent = 'TallylineProperties';

  override init() {
    super.init();
    if (!this.settings.statname) this.applySettings({ statname: 'all_time_top_donator' });
  }
}
