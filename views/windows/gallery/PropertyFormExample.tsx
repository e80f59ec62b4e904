import { useState } from 'react';
import type { ObsFormField, ObsFormFieldType } from 'services/settings/form-fields';
import type { ObsFormSection } from 'services/settings/form-sections';
import { isDeepEqual } from 'util/deep-equal';
import { Form, type InputError, RadioInput, toOptions } from 'views/shared/inputs';
import { ObsFormGroup } from 'views/shared/obs';
import { useSharedComponentsLibrary } from './gallery-module';

const row = (
  description: string,
  type: ObsFormFieldType,
  more: Partial<ObsFormField>,
): ObsFormField => ({
  name: description,
  description,
  type,
  enabled: true,
  visible: true,
  ...more,
});

const optionsOf = (...values: (string | null)[]) =>
  values.map(value => ({ value, description: value ?? 'None' }));

const start: ObsFormSection[] = [
  {
    nameSubCategory: 'Hidden',
    parameters: [row('Unseen', 'OBS_PROPERTY_BOOL', { value: true, visible: false })],
  },
  {
    nameSubCategory: 'Untitled',
    parameters: [
      row('Text', 'OBS_PROPERTY_TEXT', { value: '' }),
      row('Stream Key', 'OBS_PROPERTY_EDIT_TEXT', { value: 'secret', masked: true }),
      row('Sample Rate (requires a restart)', 'OBS_PROPERTY_TEXT', {
        infoField: true,
        infoType: 2,
      }),
      row('Loop', 'OBS_PROPERTY_BOOL', { value: false }),
      row('Device', 'OBS_PROPERTY_LIST', {
        value: 'First',
        options: optionsOf(null, 'First', 'Second'),
      }),
      row('Refresh cache of current page', 'OBS_PROPERTY_BUTTON', {}),
    ],
  },
  {
    nameSubCategory: 'Video',
    parameters: [
      row('Bitrate', 'OBS_PROPERTY_INT', { value: 50, minVal: 10, maxVal: 100 }),
      row('Speed', 'OBS_PROPERTY_FLOAT', { value: 1.5, minVal: 0, maxVal: 4, stepVal: 0.1 }),
      row('Opacity', 'OBS_PROPERTY_SLIDER', {
        value: 0.5,
        minVal: 0,
        maxVal: 1,
        stepVal: 0.01,
        usePercentages: true,
      }),
      row('Audio Track', 'OBS_PROPERTY_BITMASK', { value: 5, size: 6 }),
      row('Resolution', 'OBS_INPUT_RESOLUTION_LIST', {
        value: '1920x1080',
        options: optionsOf('1920x1080', '1280x720'),
      }),
      row('Color', 'OBS_PROPERTY_COLOR', { value: 0x7f0000ff }),
    ],
  },
  {
    nameSubCategory: 'Sources',
    parameters: [
      row('Recording Path', 'OBS_PROPERTY_PATH', { value: '' }),
      row('Image Files', 'OBS_PROPERTY_EDITABLE_LIST', {
        value: [{ value: 'one.png' }, { value: 'two.png' }],
      }),
      row('Font', 'OBS_PROPERTY_FONT', { value: { face: 'Arial', flags: 0, size: 72 } }),
    ],
  },
];

/** As the worker would, the example answers each edit a moment later. */
const answerDelay = 150;

export function PropertyFormExample() {
  const { showChange } = useSharedComponentsLibrary();
  const [sections, setSections] = useState(start);
  const [errors, setErrors] = useState<InputError[]>([]);
  const [type, setType] = useState<'default' | 'tabs' | 'collapsible'>('default');

  function answer(edited: ObsFormSection[]) {
    const before = sections.flatMap(section => section.parameters);
    const rows = edited.flatMap(section => section.parameters);
    const changed = rows.find((row, index) => !isDeepEqual(row, before[index]));
    setTimeout(() => {
      setSections(edited);
      if (changed) showChange(changed.value, changed.name);
    }, answerDelay);
  }

  return (
    <Form onValidate={setErrors}>
      <RadioInput
        aria-label="Sections"
        nolabel
        buttons
        options={toOptions(['default', 'tabs', 'collapsible'] as const)}
        value={type}
        onChange={setType}
      />
      <ObsFormGroup value={sections} type={type} onChange={answer} />
      <output data-name="errors">Errors: {errors.length}</output>
    </Form>
  );
}
