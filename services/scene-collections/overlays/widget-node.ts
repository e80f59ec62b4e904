import type { Settings } from 'obs-api';
import type { WidgetType } from 'services/widgets';
import { withoutLocalFiles } from './assets';
import { type ContentContext, ContentNode } from './content-node';

/** The address holds its owner's token. The manager fills in that of the user. */
const withoutAddress = (settings?: Settings) => ({
  ...withoutLocalFiles(settings),
  url: '',
  is_local_file: false,
});

export class WidgetNode extends ContentNode<{ type: WidgetType; settings?: Settings }> {
  readonly sourceType = 'browser_source';

  async save({ sceneItem: { source } }: ContentContext) {
    this.data = {
      type: source.propertiesManagerSettings.widgetType as WidgetType,
      settings: withoutAddress(source.getSettings()),
    };
  }

  async load({ sceneItem: { source } }: ContentContext) {
    source.updateSettings(withoutAddress(this.data.settings));
    source.replacePropertiesManager('widget', { widgetType: this.data.type });
  }
}
