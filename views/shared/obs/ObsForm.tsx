import { type ComponentType, useRef } from 'react';
import { $t } from 'services/i18n';
import type { ObsFormField, ObsFormFieldType, ObsFormValue } from 'services/settings/form-fields';
import { Form } from 'views/shared/inputs';
import type { FormProps } from 'views/shared/inputs/Form';
import { loadOnDemand } from 'views/shared/load-on-demand';
import { ObsFontInput } from './fonts/ObsFontInput';
import { ObsResolutionInput } from './ObsResolutionInput';
import type { RowProps } from './row';
import * as rows from './simple-rows';

const rowViews: Record<ObsFormFieldType, ComponentType<never>> = {
  OBS_PROPERTY_BOOL: rows.ObsBoolInput,
  OBS_PROPERTY_INT: rows.ObsNumberInput,
  OBS_PROPERTY_UINT: rows.ObsNumberInput,
  OBS_PROPERTY_FLOAT: rows.ObsNumberInput,
  OBS_PROPERTY_DOUBLE: rows.ObsNumberInput,
  OBS_PROPERTY_SLIDER: rows.ObsSliderInput,
  OBS_PROPERTY_TEXT: rows.ObsTextInput,
  OBS_PROPERTY_EDIT_TEXT: rows.ObsTextInput,
  OBS_PROPERTY_PATH: rows.ObsPathInput,
  OBS_PROPERTY_FILE: rows.ObsPathInput,
  OBS_PROPERTY_LIST: rows.ObsListInput,
  OBS_PROPERTY_COLOR: rows.ObsColorInput,
  OBS_PROPERTY_BUTTON: rows.ObsButtonInput,
  OBS_PROPERTY_BITMASK: rows.ObsBitMaskInput,
  OBS_INPUT_RESOLUTION_LIST: ObsResolutionInput,
  OBS_PROPERTY_FONT: ObsFontInput,
  OBS_PROPERTY_EDITABLE_LIST: loadOnDemand(() => import('./ObsEditableListInput')),
};

/** What the name of a setting leaves out. */
const notes: Record<string, (() => string) | undefined> = {
  fileNamePattern: () => $t('%CCYY year, %MM month, %DD day, %hh hour, %mm minute, %ss second'),
  RecRBTime: () => $t('At most 1 GB is kept, which is about 20 minutes at 6,000 kbps'),
};

interface ObsInputProps {
  value: ObsFormField;
  onChange: (value: ObsFormValue) => void;
  extraProps?: object;
}

function ObsInput({ value: row, onChange, extraProps }: ObsInputProps) {
  if (!row.visible || !row.type) return null;
  const Row = rowViews[row.type] as ComponentType<RowProps<ObsFormValue>> | undefined;
  if (!Row) return <div style={{ color: 'var(--red)' }}>Unknown input type {row.type}</div>;
  const inputProps = {
    name: row.name,
    label: row.description,
    value: row.value,
    disabled: !row.enabled,
    uncontrolled: false,
    extra: notes[row.name]?.(),
    onChange,
    ...extraProps,
  };
  return <Row row={row} inputProps={inputProps} />;
}

interface ObsFormProps extends Pick<FormProps, 'layout' | 'name' | 'style' | 'onValidate'> {
  value: ObsFormField[];
  /** Gets a copy of all rows and the position of the edited one. An edit with an error is not passed on. */
  onChange: (rows: ObsFormField[], index: number) => void;
  /** Further input properties by the name of a row, such as `debounce`. */
  extraProps?: Record<string, object>;
}

/** Edits the properties of a source, filter or transition, or a section of the settings. */
export function ObsForm({ value, onChange, extraProps, ...form }: ObsFormProps) {
  // A dialog or a download may answer long after its row was drawn.
  const latest = useRef({ value, onChange });
  latest.current = { value, onChange };
  const edit = (name: string, edited: ObsFormValue) => {
    const copy = structuredClone(latest.current.value);
    const index = copy.findIndex(row => row.name === name);
    if (index < 0) return;
    copy[index].value = edited;
    latest.current.onChange(copy, index);
  };
  return (
    <Form {...form} layout={form.layout ?? 'vertical'} name={form.name ?? value[0]?.name}>
      {value.map(row => (
        <ObsInput
          key={row.name}
          value={row}
          extraProps={extraProps?.[row.name]}
          onChange={edited => edit(row.name, edited)}
        />
      ))}
    </Form>
  );
}
