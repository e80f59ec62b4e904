import { type FieldMetadata, FontWeightInput, FormFactory } from 'views/shared/inputs';
import { WidgetLayout } from '../window/WidgetLayout';
import { useWidget, type WidgetModule } from '../window/widget-module';

export type Fields = Record<string, FieldMetadata>;

const inputs = { fontWeight: FontWeightInput };

/** Boxes under one label, by their keys. Each is a setting of its own. */
export const checkboxGroup = (label: string, boxes: Record<string, string>): FieldMetadata => ({
  type: 'checkboxGroup',
  label,
  children: Object.fromEntries(Object.entries(boxes).map(([key, label]) => [key, { label }])),
});

/** Of a kind whose module describes its inputs. */
export function DescribedSettings() {
  const { meta, settings, updateSetting } = useWidget<WidgetModule & { meta: Fields }>();
  return (
    <WidgetLayout>
      <FormFactory metadata={meta} values={settings} onChange={updateSetting} inputs={inputs} />
    </WidgetLayout>
  );
}
