import { Inject } from 'services/core';
import type { WidgetsService, WidgetType } from 'services/widgets';
import { PropertiesManager } from './properties-manager';

/** For a web page that is the user's widget of the kind `widgetType`. */
export class WidgetManager extends PropertiesManager {
  @Inject() private widgetsService!: WidgetsService;

  /** The address holds the user's token. */
  override readonly denylist = ['url', 'is_local_file', 'local_file'];

  /** A widget from a file comes without an address. */
  override init() {
    if (this.obsSource.settings.url) return;
    const url = this.widgetsService.getWidgetUrl(this.settings.widgetType as WidgetType);
    if (url) this.obsSource.update({ url });
  }
}
