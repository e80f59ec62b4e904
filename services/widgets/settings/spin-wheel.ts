import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { v4 as uuid } from 'uuid';
import { metadata, type WidgetFields, type WidgetOption } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, fontSize, fontWeight, slider, toggle } from './fields';
import { type WidgetData, WidgetSettingsService } from './widget-settings';

/** Lists come as JSON texts. One that can't be read fails: shown empty, the next save would wipe it. */
function readList(sent: unknown) {
  const list: unknown = (typeof sent === 'string' ? JSON.parse(sent || '[]') : sent) ?? [];
  if (!Array.isArray(list)) throw new Error('The categories or sections of the wheel are no list');
  return list.map(entry => ({ key: uuid(), ...entry }));
}

/** A wheel of prizes. */
@InheritMutations()
export class SpinWheelService extends WidgetSettingsService {
  protected readonly type = WidgetType.SpinWheel;

  override getMetadata(categories: WidgetOption<number>[] = []): WidgetFields {
    return {
      resultTemplate: metadata.textArea({ title: $t('Results Template') }),
      resultColor: color($t('Results Color')),
      hideTimeout: slider($t('Hide Timeout'), 0, 15),
      rotationSpeed: slider($t('Rotation Speed'), 1, 50),
      slowRate: slider($t('Slowdown Rate'), 1, 10),
      sectionWeightList: metadata.numberList({ options: categories }),
      sectionWeightSlider: metadata.slider({ min: 1, max: 20 }),
      fontFamily: font(),
      fontSize: fontSize(),
      fontColor: color($t('Font Color')),
      fontWeight: fontWeight(),
      labelHeight: slider($t('Label Height'), 1, 30),
      labelWidth: slider($t('Label Width'), 0, 10),
      borderColor: color($t('Border Color')),
      innerBorderWidth: slider($t('Inner Border Width'), 0, 10),
      outerBorderWidth: slider($t('Outer Border Width'), 0, 20),
      tickerUrl: metadata.mediaGallery({ title: $t('Ticker Image') }),
      tickerSize: slider($t('Ticker Size'), 1, 10),
      tickerTone: metadata.sound({ title: $t('Ticker Tone') }),
      centerEnabled: toggle($t('Center Image Enabled')),
      centerDefault: metadata.mediaGallery({ title: $t('Center Image') }),
      centerSize: slider($t('Center Image Size'), 1, 10),
      centerBorderEnabled: toggle($t('Center Image Border Enabled')),
      centerBorderColor: color($t('Center Image Border Color')),
      centerBorderWidth: slider($t('Center Image Border Width'), 1, 15),
    };
  }

  override patchAfterFetch(data: WidgetData) {
    const { categories, sections } = data.settings;
    return {
      ...data,
      settings: {
        ...data.settings,
        categories: readList(categories),
        sections: readList(sections),
      },
    };
  }

  spinWheel() {
    return this.post(`/spin/${this.getWidgetToken()}`);
  }
}
